export const zh = {
    voice: "语音提醒",
    volume: "音量",
    questions: "对局中回答问题",
    questionsNote: "例如“小龙打吗？”或“我和对面阿狸谁强？”",
    frequency: "说话多少",
    frequencies: { quiet: "少说", standard: "适中", active: "多说" },
    frequencyNotes: {
        quiet: "每局最多 6 句，紧急的提醒不算在内",
        standard: "每局最多 10 句，紧急的提醒不算在内",
        active: "每局最多 18 句，紧急的提醒不算在内",
    },
    byRole: "按位置",
    roles: { TOP: "上单", JUNGLE: "打野", MID: "中路", ADC: "下路", SUPPORT: "辅助" },
    features: { openingMainline: "开局打法", midLateMainline: "中后期打法", liveBubbles: "实时提示", statusLights: "状态灯" },
};
export const en: typeof zh = {
    voice: "Spoken reminders",
    volume: "Volume",
    questions: "Answers to your questions in a match",
    questionsNote: "“Can we take the dragon?”, for example, or “Can I kill Ahri?”",
    frequency: "How often it speaks",
    frequencies: { quiet: "Less", standard: "Normal", active: "More" },
    frequencyNotes: {
        quiet: "Up to 6 lines a match, urgent ones aside",
        standard: "Up to 10 lines a match, urgent ones aside",
        active: "Up to 18 lines a match, urgent ones aside",
    },
    byRole: "By role",
    roles: { TOP: "Top", JUNGLE: "Jungle", MID: "Mid", ADC: "Bot", SUPPORT: "Support" },
    features: {
        openingMainline: "Plan for the opening",
        midLateMainline: "Plan for mid and late game",
        liveBubbles: "Live tips",
        statusLights: "Status lights",
    },
};
