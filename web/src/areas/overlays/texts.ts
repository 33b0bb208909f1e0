export const zh = {
    windows: {
        bp: { name: "选人和对局中的悬浮窗", note: "关闭后，选人时没有建议，游戏画面上也什么都不显示" },
        lane: { name: "选人时谁走哪一路", note: "客户端旁边的小窗；位置不对时可以改" },
        draftTeamStandalone: { name: "选人时的队友", note: "单独的小窗：队友的段位和最近战绩" },
        economy: { name: "装备总价对比", note: "按住 Tab 查看计分板时显示在旁边" },
    },
    draftSize: "选人时的文字大小",
    draftSizeNote: "客户端旁边的建议和英雄池一起变大",
    panels: {
        "live-guidance": { name: "教练的话", note: "画面上方的大字" },
        "mainline-reader": { name: "课程", note: "画面上方：教练讲对线时的字幕" },
        "fact-notices": { name: "对手的动向", note: "画面上方：对手买了什么、可能在哪插了眼" },
        "status-light": { name: "状态灯", note: "左侧：现在能不能打、该不该回城" },
        "mainline-panel": { name: "本局打法", note: "左侧：教练为本局制定的打法，局势反转后会更新" },
        "quest-log": { name: "对局任务", note: "左侧：本局任务和得分" },
        "starter-reference": { name: "对线对手", note: "左侧：对手技能的冷却时间，你还有没有技能点没加" },
        "lane-return-timers": { name: "对手回线", note: "右侧：阵亡的对手大约多久后回到线上" },
        "enemy-skill-reference": { name: "对手的装备", note: "右侧：对线对手的等级和成型装备" },
        "coach-timers": { name: "倒计时", note: "右侧：你的提醒还有多久" },
    },
};
export const en: typeof zh = {
    windows: {
        bp: { name: "Overlay in drafts and matches", note: "Switched off, there is no advice in champion select and nothing over the game" },
        lane: { name: "Lanes in champion select", note: "A small window that says who plays where; correct it there" },
        draftTeamStandalone: { name: "Teammates in champion select", note: "A small window with their ranks and latest matches" },
        economy: { name: "Gold in items", note: "Both teams compared, while you hold Tab for the scoreboard" },
    },
    draftSize: "Text size in champion select",
    draftSizeNote: "The advice and the champion pool beside the client grow with it",
    panels: {
        "live-guidance": { name: "What the coach says", note: "Large text at the top" },
        "mainline-reader": { name: "Lesson", note: "At the top: what the coach teaches about your lane, as it is spoken" },
        "fact-notices": { name: "News of opponents", note: "At the top: what they bought, and wards they may have placed" },
        "status-light": { name: "Status lights", note: "On the left: whether to fight, whether to recall" },
        "mainline-panel": { name: "Plan for the match", note: "On the left: how to play this match, and anew when it turns" },
        "quest-log": { name: "Match tasks", note: "On the left: your tasks in this match and the points you win" },
        "starter-reference": { name: "Lane opponent", note: "On the left: how long their abilities take, and skill points you have left" },
        "lane-return-timers": { name: "Opponents' return", note: "On the right: roughly when dead opponents are back in lane" },
        "enemy-skill-reference": { name: "Opponent's items", note: "On the right: your lane opponent's level and finished items" },
        "coach-timers": { name: "Countdowns", note: "On the right: how long until your reminders" },
    },
};
