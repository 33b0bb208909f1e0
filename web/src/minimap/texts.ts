export const zh = {
    nothing: "小地图上没有看到英雄",
    unavailable: "现在看不到小地图",
};
export const en: typeof zh = {
    nothing: "No champions seen on the minimap",
    unavailable: "The minimap can't be seen now",
};
