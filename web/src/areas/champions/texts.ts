import { roleNames } from "../../shared/champion_pool";

export const zh = {
    title: "英雄池",
    note: "每个位置最多五个英雄。",
    roles: roleNames.zh,
    worked: "根据你常玩的英雄得出",
    own: "由你选定",
    none: "还没有英雄。",
    add: "加入英雄",
    remove: "移除",
    noPool: "登录后，就能在这里管理英雄池。",
    signIn: "去登录",
    noClient: "打开英雄联盟客户端后，就能在这里管理英雄池。",
    notSaved: "没能保存，请再试一次。",
    health: "你的英雄池怎么样",
    noOpinion: "暂时没有评价。",
    why: "为什么？",
    refused: {
        login_required: "登录后才能看到评价。",
        disabled: "英雄池还没有准备好，请稍后再看。",
        other: "你的账号目前不能使用这项评价。",
    },
};

export const en: typeof zh = {
    title: "Champion pool",
    note: "Up to five champions for each role.",
    roles: roleNames.en,
    worked: "From what you play",
    own: "Your choice",
    none: "No champions yet.",
    add: "Add a champion",
    remove: "Remove",
    noPool: "Sign in to look after your champion pool here.",
    signIn: "Sign in",
    noClient: "Open the League client to look after your champion pool here.",
    notSaved: "It wasn't saved. Please try again.",
    health: "How good is your pool?",
    noOpinion: "There is no opinion yet.",
    why: "Why?",
    refused: {
        login_required: "Sign in to see an opinion.",
        disabled: "Your pool isn't ready yet. Please look again in a moment.",
        other: "Your account can't use this at the moment.",
    },
};
