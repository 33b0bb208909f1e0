export const zh = {
    silent: (reason: string) => `现在不会响：要看小地图，而${reason}`,
    reasons: {
        notInstalled: "“看对局画面”没有安装",
        signedOut: "“看对局画面”登录后才能用",
        smooth: "流畅模式下不看画面",
        off: "“看对局画面”已关闭",
        broken: "“看对局画面”无法正常工作",
    },
};
export const en: typeof zh = {
    silent: (reason) => `It won't ring now: it needs the minimap, and ${reason}`,
    reasons: {
        notInstalled: "“Sight of the match” isn't installed",
        signedOut: "“Sight of the match” works after you sign in",
        smooth: "nothing is watched in smooth mode",
        off: "“Sight of the match” is switched off",
        broken: "“Sight of the match” doesn't work",
    },
};
