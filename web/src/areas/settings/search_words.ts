/** What players call a setting, and its labels, in Chinese: the other language has its own beside them. */
export const alsoCalled: [words: string[], labels: string[]][] = [
    [["mute", "silent", "silence", "quiet", "shut up", "loud", "noise", "noisy", "sound", "voice", "annoying", "spam", "notifications", "too much", "静音", "闭嘴", "安静", "别说", "吵", "声音"], ["语音提醒", "音量", "说话多少"]],
    [["speech", "talk", "talking", "tts", "播报", "朗读"], ["语音提醒", "教练的声音"]],
    [["mic", "microphone", "麦克风", "开麦"], ["对局中怎样和教练说话", "按住说话的按键", "语音识别"]],
    [["hotkey", "keybind", "key bind", "热键", "键位"], ["快捷键"]],
    [["fps", "lag", "performance", "stutter", "cpu", "卡顿", "掉帧", "帧数", "性能"], ["流畅模式"]],
    [["hud", "popup", "pop-up", "panel", "panels", "hide", "弹窗", "浮窗", "面板"], ["选人和对局中的悬浮窗"]],
    [["font", "zoom", "dpi", "bigger", "smaller", "字体", "字号", "缩放"], ["界面大小", "选人时的文字大小"]],
    [["move", "position", "reset", "lost", "移动", "拖动", "重置"], ["悬浮窗归位", "找不到它了？"]],
    [["autostart", "auto start", "startup", "start up", "boot", "自启", "自动启动"], ["开机时启动"]],
    [["chinese", "english", "中文", "英文", "英语"], ["语言"]],
    [["sign out", "log out", "logout", "switch account", "退出登录", "注销", "换号"], ["已登录"]],
    [["disk", "storage", "space", "硬盘", "磁盘", "空间"], ["录像占用空间", "腾出空间", "录像最多占用（GB）", "自动清理"]],
    [["replay", "clip", "capture", "录屏", "回放"], ["录制对局视频", "对局视频"]],
    [["pet", "mascot", "avatar", "skin", "桌宠", "宠物", "皮肤"], ["显示在桌面上", "外形"]],
    [["update", "更新", "升级"], ["版本"]],
    [["privacy", "upload", "隐私", "上传"], ["发送我的对局"]],
];

const stands = (word: string, search: string) => (/[a-z]/.test(word) ? ` ${search} `.includes(` ${word} `) : search.includes(word));

/** The labels that a player may mean by words that stand in none of them: by one that he begins, or a sentence with it. */
export const meantBy = (search: string) =>
    search
        ? alsoCalled.flatMap(([words, labels]) => (words.some((word) => word.startsWith(search) || stands(word, search)) ? labels : []))
        : [];
