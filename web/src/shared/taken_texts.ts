type Words = Partial<Record<string, string>>;

export const zh = {
    you: (what: string) => `你拿下${what}`,
    ours: (what: string) => `我方拿下${what}`,
    theirs: (what: string) => `对方拿下${what}`,
    unknown: (what: string) => `${what}被拿下`,
    other: "史诗野怪",
    things: {
        DRAGON: "小龙",
        ELDER_DRAGON: "远古巨龙",
        BARON_NASHOR: "大龙",
        RIFTHERALD: "峡谷先锋",
        HORDE: "虚空巢虫",
        ATAKHAN: "厄塔汗",
        TOWER_BUILDING: "防御塔",
        INHIBITOR_BUILDING: "水晶",
        TURRET_PLATE: "一层塔皮",
    } as Words,
};

export const en: typeof zh = {
    you: (what) => `You took ${what}`,
    ours: (what) => `Your team took ${what}`,
    theirs: (what) => `They took ${what}`,
    unknown: (what) => `${what[0]!.toUpperCase()}${what.slice(1)} fell`,
    other: "an epic monster",
    things: {
        DRAGON: "a dragon",
        ELDER_DRAGON: "the Elder Dragon",
        BARON_NASHOR: "Baron",
        RIFTHERALD: "the Rift Herald",
        HORDE: "a Voidgrub",
        ATAKHAN: "Atakhan",
        TOWER_BUILDING: "a tower",
        INHIBITOR_BUILDING: "an inhibitor",
        TURRET_PLATE: "a turret plate",
    },
};
