export const zh = {
    matches: {
        label: "对局缓存",
        note: "为了更快打开而留在电脑上的对局资料",
        loses: "会删除下载过的对局详情、时间线、赛后资料和海克斯大乱斗资料。需要时会重新下载，旧的对局可能下载不到。设置、录像和对局记录不受影响。",
    },
    pictures: {
        label: "图片缓存",
        note: "下载过的英雄、装备和头像图片",
        loses: "会删除下载过的英雄、装备和头像图片。需要时会重新下载。",
    },
    clear: "清除",
    question: (what: string) => `清除${what}？`,
    freed: (size: string) => `已清除，腾出 ${size}`,
    nothing: "没有可清除的内容",
};
export const en: typeof zh = {
    matches: {
        label: "Match cache",
        note: "Details of matches, kept on this computer to open faster",
        loses: "Deletes downloaded match details, timelines, post-game data and Mayhem data. They are downloaded again when needed, which may fail for old matches. Settings, recordings and your list of matches stay.",
    },
    pictures: {
        label: "Picture cache",
        note: "Downloaded pictures of champions, items and players",
        loses: "Deletes downloaded pictures of champions, items and players. They are downloaded again when needed.",
    },
    clear: "Clear",
    question: (what) => `Clear the ${what.toLowerCase()}?`,
    freed: (size) => `Cleared, ${size} freed`,
    nothing: "There was nothing to clear",
};
