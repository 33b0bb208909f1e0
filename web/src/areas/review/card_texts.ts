export const zh = {
    title: "分享卡",
    won: "胜利",
    lost: "失败",
    copy: "复制图片",
    copied: "已复制，可以粘贴到聊天里。",
    save: "保存图片",
    saved: "已保存。",
};

export const en: typeof zh = {
    title: "To share",
    won: "Victory",
    lost: "Defeat",
    copy: "Copy picture",
    copied: "Copied. Paste it where you like.",
    save: "Save picture",
    saved: "Saved.",
};
