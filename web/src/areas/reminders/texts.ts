export const zh = {
    density: "提醒多少",
    densities: { quiet: "精简", standard: "标准", detailed: "详细" },
    densityNotes: {
        quiet: "只提醒最要紧的",
        standard: "要紧的和常用的",
        detailed: "全部提醒，也更频繁",
    },
    branches: "分情况的提醒",
    branchesNote: "同一条提醒，按局势说不同的话。关闭后，这类提醒不再出现",
    lights: "提醒灯",
    lightsNote: "对局中用颜色和几个字显示提醒",
    recall: "回城灯",
    recallNote: "对线时，每波兵提示现在回城好不好",
};
export const en: typeof zh = {
    density: "How many reminders",
    densities: { quiet: "Few", standard: "Normal", detailed: "All" },
    densityNotes: {
        quiet: "Only what matters most",
        standard: "What matters and what often helps",
        detailed: "Every reminder, and more often",
    },
    branches: "Reminders that adapt",
    branchesNote: "They say something else in each situation. Switched off, they don't come at all.",
    lights: "Reminder lights",
    lightsNote: "Shows reminders in a match as a colour and a few words",
    recall: "Recall light",
    recallNote: "In lane, tells with each wave whether it's a good time to recall",
};
