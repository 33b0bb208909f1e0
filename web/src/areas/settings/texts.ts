import type { SettingsGroup } from "../../main/area";

export const zh = {
    title: "设置",
    search: "搜索设置",
    tryAgain: "重试",
    nothingFound: (search: string) => `没有找到“${search}”。`,
    groups: {
        program: "程序",
        account: "账号",
        client: "英雄联盟客户端",
        coach: "教练",
        reminders: "提醒",
        overlays: "悬浮窗",
        shortcuts: "快捷键",
        "voice-input": "语音输入",
        recording: "录制",
        companion: "桌面伙伴",
        data: "你的数据",
        testers: "测试",
    } satisfies Record<SettingsGroup, string>,
};
export const en: typeof zh = {
    title: "Settings",
    search: "Search settings",
    tryAgain: "Try again",
    nothingFound: (search) => `Nothing found for “${search}”.`,
    groups: {
        program: "Program",
        account: "Account",
        client: "League client",
        coach: "Coach",
        reminders: "Reminders",
        overlays: "Overlays",
        shortcuts: "Shortcuts",
        "voice-input": "Voice input",
        recording: "Recording",
        companion: "Companion",
        data: "Your data",
        testers: "Testers",
    },
};
