export const zh = {
    byItself: "主动告诉你",
    byItselfNote: "教练自己会说的事，不用写提醒",
    kinds: { opening: "开局插眼", resources: "资源刷新", returns: "对手回线", opponents: "对手的装备和真眼" },
    companion: "伙伴的声音",
    companionNote: "对局中为你加油，也在你阵亡后安慰你",
    mayhemCompanion: "海克斯大乱斗中的伙伴",
};
export const en: typeof zh = {
    byItself: "Tells you by itself",
    byItselfNote: "What the coach says without a reminder of yours",
    kinds: {
        opening: "Your first wards",
        resources: "Objectives that spawn",
        returns: "Opponents who return",
        opponents: "Opponents' items and wards",
    },
    companion: "The companion's voice",
    companionNote: "Cheers you on in a match, and comforts you when you die",
    mayhemCompanion: "The companion in Mayhem",
};
