export const zh = {
    size: "出装建议的大小",
    drag: "对局中按住鼠标中键可以移动悬浮窗，同时转动滚轮可以缩放",
    transparency: "出装建议的透明度",
    seconds: "出装建议显示多久",
    inSeconds: { "5": "5 秒", "8": "8 秒", "12": "12 秒", "15": "15 秒" },
    gold: "钱够买下一件时，显示出装建议",
    recall: "按回城键 B 时，显示出装建议",
};
export const en: typeof zh = {
    size: "Size of the item advice",
    drag: "In a match, drag overlays with the middle mouse button; turn the wheel meanwhile to resize them",
    transparency: "Transparency of the item advice",
    seconds: "How long the item advice stays",
    inSeconds: { "5": "5 s", "8": "8 s", "12": "12 s", "15": "15 s" },
    gold: "Item advice when you can afford the next item",
    recall: "Item advice with the recall key, B",
};
