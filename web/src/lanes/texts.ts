import { roleNames } from "../shared/champion_pool";

export const zh = {
    title: "谁走哪一路",
    roles: roleNames.zh,
    hint: "位置不对？点一个英雄，再点他的位置",
    move: "现在点{name}的位置",
    automatic: "恢复自动",
    others: "位置未知",
    free: "空位",
    you: "你",
    fold: "收起",
    open: "展开",
};

export const en: typeof zh = {
    title: "Who plays where",
    roles: roleNames.en,
    hint: "Wrong? Click a champion, then their lane",
    move: "Now click {name}'s lane",
    automatic: "Automatic",
    others: "Lane unknown",
    free: "nobody yet",
    you: "You",
    fold: "Fold",
    open: "Open",
};
