export const zh = {
    size: "出装浮窗的大小",
    drag: "对局中按住鼠标中键可以移动悬浮窗，同时转动滚轮可以缩放",
    transparency: "透明度",
    seconds: "显示多久",
    inSeconds: { "5": "5 秒", "8": "8 秒", "12": "12 秒", "15": "15 秒" },
    gold: "钱够买下一件时自动显示",
    recall: "按回城键 B 时自动显示",
};
export const en: typeof zh = {
    size: "Size of the build overlay",
    drag: "In a match the middle mouse button moves overlays, and the wheel scales them meanwhile",
    transparency: "Transparency",
    seconds: "Stays for",
    inSeconds: { "5": "5 s", "8": "8 s", "12": "12 s", "15": "15 s" },
    gold: "Comes up when there is gold for the next item",
    recall: "Comes up with the recall key, B",
};
