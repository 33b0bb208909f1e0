import { createContext } from "preact";
import { useContext } from "preact/hooks";

export type Locale = "zh-CN" | "en-US";

const zh = {
    minimise: "最小化",
    close: "关闭",

    waiting: "等待 League 客户端",
    waitingNote: "打开客户端后会自动连接。",
    noAnswer: "客户端还没有回应",
    noAnswerNote: "已经找到客户端，正在等它启动完成。",
    noAccount: "客户端已打开",
    noAccountNote: "登录账号后就能使用。",
    several: "打开了多个客户端",
    severalNote: "只保留一个，Tarnivel 就会连接它。",
    connected: "一切就绪",
    connectedNote: "已连接 League 客户端。",
    unknown: "连接状态未知",
    unknownNote: "现在读不到客户端的连接状态。",
    matchesUnreadable: "对局教练已停用：还缺少游戏的根证书。README 里说明了去哪里找。",

    settings: "设置",
    program: "程序",
    language: "语言",
    scale: "界面大小",
    scaleFitted: (percent: number) => `屏幕放不下，现在显示为 ${percent}%`,
    smaller: "缩小",
    larger: "放大",
    startup: "开机时启动",
    coach: "教练",
    voice: "语音提醒",
    volume: "音量",
    answers: "对局中回答提问",
    recording: "录制对局",
    smooth: "流畅模式",
    smoothNote: "对局中停用较耗性能的功能。",

    byRole: "按位置",
    roles: { TOP: "上单", JUNGLE: "打野", MID: "中路", ADC: "下路", SUPPORT: "辅助" },
    features: { openingMainline: "开局思路", midLateMainline: "中后期思路", liveBubbles: "实时提示", statusLights: "状态灯" },

    notSaved: "没有保存，请再试一次",

    closeTitle: "关闭 Tarnivel",
    closeToTray: "最小化到系统托盘后会继续运行；直接退出会关闭悬浮窗并停止后台运行时。",
    closeToTaskbar: "最小化后会继续运行；直接退出会关闭悬浮窗并停止后台运行时。",
    quit: "直接退出",
    cancel: "取消",
};

export type Texts = typeof zh;

const en: Texts = {
    minimise: "Minimize",
    close: "Close",

    waiting: "Waiting for the League client",
    waitingNote: "Open it and Tarnivel connects by itself.",
    noAnswer: "The client isn't answering yet",
    noAnswerNote: "It was found and is still starting.",
    noAccount: "The client is open",
    noAccountNote: "Sign in there to get going.",
    several: "Several clients are open",
    severalNote: "Keep one and Tarnivel connects to it.",
    connected: "All set",
    connectedNote: "Connected to the League client.",
    unknown: "Connection unknown",
    unknownNote: "The state of the client can't be read right now.",
    matchesUnreadable: "No coaching during matches yet: the game's root certificate is missing. The README says where to find it.",

    settings: "Settings",
    program: "Program",
    language: "Language",
    scale: "Interface size",
    scaleFitted: (percent) => `Shown at ${percent}% to fit this screen`,
    smaller: "Smaller",
    larger: "Larger",
    startup: "Start when you sign in",
    coach: "Coach",
    voice: "Spoken reminders",
    volume: "Volume",
    answers: "Answer questions during a match",
    recording: "Record matches",
    smooth: "Smooth mode",
    smoothNote: "Pauses the more demanding features during matches.",

    byRole: "By role",
    roles: { TOP: "Top", JUNGLE: "Jungle", MID: "Mid", ADC: "Bot", SUPPORT: "Support" },
    features: {
        openingMainline: "Opening plan",
        midLateMainline: "Mid and late plan",
        liveBubbles: "Live tips",
        statusLights: "Status lights",
    },

    notSaved: "Not saved. Please try again.",

    closeTitle: "Close Tarnivel",
    closeToTray: "Minimizing to the system tray keeps it running. Quitting closes the overlays and stops background services.",
    closeToTaskbar: "Minimizing keeps it running. Quitting closes the overlays and stops background services.",
    quit: "Quit",
    cancel: "Cancel",
};

export const textsFor = (locale: Locale): Texts => (locale === "en-US" ? en : zh);

export const TextsContext = createContext(zh);
export const useTexts = () => useContext(TextsContext);
