export const zh = {
    voice: "语音提醒",
    volume: "音量",
    byRole: "按位置",
    roles: { TOP: "上单", JUNGLE: "打野", MID: "中路", ADC: "下路", SUPPORT: "辅助" },
    features: { liveBubbles: "实时提示" },
};
export const en: typeof zh = {
    voice: "Spoken reminders",
    volume: "Volume",
    byRole: "By role",
    roles: { TOP: "Top", JUNGLE: "Jungle", MID: "Mid", ADC: "Bot", SUPPORT: "Support" },
    features: { liveBubbles: "Live tips" },
};
