export const zh = {
    total: "装备总价",
    lanes: { TOP: "上路", JUG: "打野", MID: "中路", ADC: "下路", SUP: "辅助" } as Partial<Record<string, string>>,
};
export const en: typeof zh = {
    total: "Gold in items",
    lanes: { TOP: "Top", JUG: "Jungle", MID: "Mid", ADC: "Bot", SUP: "Support" },
};
