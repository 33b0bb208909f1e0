import { roleNames } from "../shared/champion_pool";

export const zh = {
    title: "英雄池",
    roles: roleNames.zh,
    role: "位置",
    fold: "收起",
    unfold: "展开",
    openPage: "看看英雄池还缺什么",
    none: "还没有英雄。",
    add: "加入{name}",
    remove: "移除{name}",
    suggested: "可以加上",
    bans: "建议禁用",
    guide: "点击英雄可以加入或移出英雄池。按住标题可以移动这个窗口。",
    understood: "知道了",
};

export const en: typeof zh = {
    title: "Champion pool",
    roles: roleNames.en,
    role: "Role",
    fold: "Fold",
    unfold: "Unfold",
    openPage: "See what your pool lacks",
    none: "No champions yet.",
    add: "Add {name}",
    remove: "Remove {name}",
    suggested: "Worth adding",
    bans: "Worth banning",
    guide: "Click a champion to add or remove it. Drag the title to move this window.",
    understood: "Got it",
};
