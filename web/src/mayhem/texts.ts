export const zh = {
    busy: "分析中…",
    unrated: "暂无评分",
    unavailable: "暂时无法评分",
};
export const en: typeof zh = {
    busy: "Rating…",
    unrated: "Not rated",
    unavailable: "Can't rate now",
};
