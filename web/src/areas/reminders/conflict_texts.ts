export const zh = {
    none: "没有互相干扰的提醒。",
    unnamed: "没有文字的提醒",
    toChoose: "同时出现",
    toChooseNote: "同一时刻只说一条，选你要听的。",
    both: "两条都说",
    builtin: "和内置提醒重复",
    builtinNote: "打开后，你的这条也会说。",
    alike: "说的差不多",
    kinds: {
        trigger: "同时出现的提醒",
        identical: "两条完全一样，只说一次。",
        semantic: "两条意思差不多，一分钟里只说一条。",
        similar: "两条在差不多的时候说差不多的话。",
    },
    builtins: {
        returns: "Tarnivel 已经会报对手何时回线",
        opponents: "Tarnivel 已经会报对手买了什么",
        opening: "Tarnivel 已经会在开局讲对线",
        resources: "Tarnivel 已经会报资源刷新",
    },
};
export const en: typeof zh = {
    none: "No reminders get into each other's way.",
    unnamed: "A reminder without text",
    toChoose: "At the same moment",
    toChooseNote: "Only one of them is heard. Choose which.",
    both: "Both of them",
    builtin: "Said by Tarnivel already",
    builtinNote: "Switched on, yours is heard too.",
    alike: "Much alike",
    kinds: {
        trigger: "Reminders that come at the same moment",
        identical: "They're the same, so only one is heard.",
        semantic: "They mean much the same: within a minute, only one is heard.",
        similar: "They say much the same at about the same time.",
    },
    builtins: {
        returns: "Tarnivel tells already when opponents return to lane",
        opponents: "Tarnivel tells already what opponents buy",
        opening: "Tarnivel talks about your lane already as the match begins",
        resources: "Tarnivel tells already when objectives spawn",
    },
};
