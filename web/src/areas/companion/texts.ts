export const zh = {
    tip: (keys: string) => `对局中按 ${keys} 可以问教练，例如“小龙什么时候刷新？”`,
    shown: "显示在桌面上",
    shownNote: "随时可以问它，对局中也行。可以拖到任何位置；全屏游戏时，它会自己退到后面。",
    size: "大小",
    sizes: { compact: "小图标", character: "全身" },
    corner: "找不到它了？",
    cornerNote: "把它放回屏幕右下角",
    bringBack: "放回角落",
    isBack: "它回到右下角了。",
    errors: {
        auth_required: "请先登录，它才能出来。",
        auth_changed: "登录已变化，请再试一次。",
        startup_in_progress: "程序还在启动，请稍后再试。",
        anchor_presentation_transition_in_progress: "它正在移动，请再试一次。",
    },
};
export const en: typeof zh = {
    tip: (keys) => `In a match, press ${keys} to ask the coach something, such as “When is dragon?”`,
    shown: "On your desktop",
    shownNote: "Talk to it at any time, in a match too. Drag it where you like; it steps behind full-screen games by itself.",
    size: "Size",
    sizes: { compact: "Small", character: "Whole figure" },
    corner: "Lost it?",
    cornerNote: "Puts it back into the lower right corner of your screen",
    bringBack: "Bring it back",
    isBack: "It's in the lower right corner.",
    errors: {
        auth_required: "Sign in first, then it can come.",
        auth_changed: "Your sign-in has changed. Please try again.",
        startup_in_progress: "The program is still starting. Please try again soon.",
        anchor_presentation_transition_in_progress: "It's on its way. Please try again.",
    },
};
