export const zh = {
    partners: "常一起玩",
    teammate: "队友",
    won: (wins: number, games: number) => `${games} 局 ${wins} 胜`,
    fetching: "正在读取对局",
    neverSeen: "打开一次英雄联盟客户端，你的对局就会出现在这里，之后不开客户端也能看。",
    nothingKept: "这个账号还没有保存过对局。打开英雄联盟客户端后会自动读取。",
    duringMatch: "这局结束后会读取你的对局。",
    nothing: "还没有对局。这里收录召唤师峡谷和海克斯大乱斗的对局。",
    again: "重新读取",
    old: "没能从客户端更新，显示的是之前保存的对局。",
    errors: { local_matches_cache_unavailable: "对局没能读取，请再试一次。", local_matches_cache_task_failed: "对局没能读取，请再试一次。" },
};
export const en: typeof zh = {
    partners: "Often played with",
    teammate: "Teammate",
    won: (wins, games) => `${wins} of ${games} won`,
    fetching: "Fetching your matches",
    neverSeen: "Open the League client once and your matches appear here, from then on also without it.",
    nothingKept: "No matches of this account are kept yet. They are fetched once the League client is open.",
    duringMatch: "Your matches are fetched after this one.",
    nothing: "No matches yet. This list holds matches on Summoner's Rift and in Mayhem.",
    again: "Look again",
    old: "The client gave no news. These are the matches as they were kept.",
    errors: {
        local_matches_cache_unavailable: "Your matches couldn't be read. Please try again.",
        local_matches_cache_task_failed: "Your matches couldn't be read. Please try again.",
    },
};
