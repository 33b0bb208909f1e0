export const zh = {
    hidden: "游戏独占全屏时，教练看不到画面。改成无边框就能看到，画面一样铺满屏幕。",
    useBorderless: "改成无边框",
    refusals: {
        game_in_progress: "对局中不能更改，结束后再试。",
        lcu_unavailable: "打开英雄联盟客户端后才能更改。",
        game_cfg_unavailable: "没有找到游戏的设置文件。",
        game_cfg_unreadable: "游戏的设置文件读不出来。",
        game_cfg_write_failed: "游戏的设置文件不能写入。",
    },
};
export const en: typeof zh = {
    hidden: "In exclusive fullscreen the coach can't see the game. Borderless fills the screen just the same.",
    useBorderless: "Use borderless",
    refusals: {
        game_in_progress: "This can't change during a match. Try again afterwards.",
        lcu_unavailable: "Open the League client to change this.",
        game_cfg_unavailable: "The game's settings file wasn't found.",
        game_cfg_unreadable: "The game's settings file can't be read.",
        game_cfg_write_failed: "The game's settings file can't be written.",
    },
};
