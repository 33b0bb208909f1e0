/** The runes that a player is known by, and the trees of the others. */
export const zh = {
    runes: {
        8005: "强攻", 8008: "致命节奏", 8010: "征服者", 8021: "迅捷步法",
        8112: "电刑", 8128: "黑暗收割", 9923: "丛刃",
        8214: "召唤：艾黎", 8229: "奥术彗星", 8230: "相位猛冲",
        8437: "不灭之握", 8439: "余震", 8465: "守护者",
        8351: "冰川增幅", 8360: "启封的秘籍", 8369: "先攻",
        8000: "精密", 8100: "主宰", 8200: "巫术", 8300: "启迪", 8400: "坚决",
    } as Partial<Record<number, string>>,
    rune: "符文",
    item: "装备",
};
export const en: typeof zh = {
    runes: {
        8005: "Press the Attack", 8008: "Lethal Tempo", 8010: "Conqueror", 8021: "Fleet Footwork",
        8112: "Electrocute", 8128: "Dark Harvest", 9923: "Hail of Blades",
        8214: "Summon Aery", 8229: "Arcane Comet", 8230: "Phase Rush",
        8437: "Grasp of the Undying", 8439: "Aftershock", 8465: "Guardian",
        8351: "Glacial Augment", 8360: "Unsealed Spellbook", 8369: "First Strike",
        8000: "Precision", 8100: "Domination", 8200: "Sorcery", 8300: "Inspiration", 8400: "Resolve",
    },
    rune: "Rune",
    item: "Item",
};
