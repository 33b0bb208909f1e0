export const zh = {
    title: "成长",
    caught: "你在哪里被抓",
    perMatch: "平均每局",
    positions: { top: "上单", mid: "中单", adc: "下路", support: "辅助" },
    lanes: { top: "上路", mid: "中路", bot: "下路" },
    matches: (count: number) => `${count} 局`,
    jungle: "你打野时在哪里抓人成功",
    early: (share: string) => `${share} 的对局里，你在 4:00 前就抓人成功。`,
    counters: (count: string) => `平均每局在线上反杀对方打野 ${count} 次。`,
    reading: "正在读取更早的对局……",
    none: "还没有可以统计的对局。只有召唤师峡谷上、带有时间线的对局才算在内。",
    about: "怎么统计",
    counted: "统计最近 200 局里的召唤师峡谷对局，看前 14 分钟。对方打野在线上参与击杀你，才算你被抓。",
    sent: "排位赛里对你表现的测量会存到你的账号，前提是在线服务支持，并且你允许发送对局数据。",
};

export const en: typeof zh = {
    title: "Growth",
    caught: "Where ganks catch you",
    perMatch: "per match",
    positions: { top: "Top", mid: "Mid", adc: "Bottom", support: "Support" },
    lanes: { top: "Top", mid: "Mid", bot: "Bottom" },
    matches: (count) => (count === 1 ? "1 match" : `${count} matches`),
    jungle: "Where your ganks succeed as a jungler",
    early: (share) => `In ${share} of these matches, one succeeded before 4:00.`,
    counters: (count) => `You took down the enemy jungler in a lane ${count} times per match.`,
    reading: "Older matches are still being read…",
    none: "There is nothing to count yet. Only matches on Summoner's Rift with a timeline count.",
    about: "What is counted",
    counted:
        "The first 14 minutes of your matches on Summoner's Rift, among the last 200. A gank caught you when the enemy jungler had a part in your death in a lane.",
    sent: "What is measured of your ranked matches goes to your account, where the online service takes it and you allow your matches to be sent.",
};
