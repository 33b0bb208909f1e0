export const zh = {
    purchase: {
        whole: () => "金币已够，回城就买",
        part: () => "现在能买一个部件",
        nextPart: (gold: string) => `再有 ${gold} 金币可买下一个部件`,
        saving: (gold: string) => `还差 ${gold} 金币`,
    },
    complete: "出装已经成型",
    waiting: "正在为这场对局规划出装",
    reasons: {
        version_unknown: "还不知道游戏版本，暂时无法规划出装",
        auth_required: "登录后才有出装规划",
        not_offered: "出装规划需要 Tarnivel 在线服务",
        player_role_unknown: "还不知道你的位置，暂时无法规划出装",
        catalog_unavailable: "这个版本的装备资料还没准备好",
        catalog_version_mismatch: "这个版本的装备资料还没准备好",
        build_version_mismatch: "这个版本的装备资料还没准备好",
        build_release_unavailable: "这个版本的装备资料还没准备好",
    } as Partial<Record<string, string>>,
    unavailable: "暂时拿不到出装规划",
};
export const en: typeof zh = {
    purchase: {
        whole: () => "Enough gold: buy it next",
        part: () => "Enough gold for a part",
        nextPart: (gold) => `Next part in ${gold} gold`,
        saving: (gold) => `${gold} gold to go`,
    },
    complete: "Your build is complete",
    waiting: "Planning items for this match",
    reasons: {
        version_unknown: "The game's version isn't known yet",
        auth_required: "Sign in to get item plans",
        not_offered: "Item plans need Tarnivel's online service",
        player_role_unknown: "Your role isn't known yet",
        catalog_unavailable: "This patch's items aren't ready yet",
        catalog_version_mismatch: "This patch's items aren't ready yet",
        build_version_mismatch: "This patch's items aren't ready yet",
        build_release_unavailable: "This patch's items aren't ready yet",
    },
    unavailable: "No item plan right now",
};
