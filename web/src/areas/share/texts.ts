export const zh = {
    title: "共享",
    stop: "停止共享",
    notOffered: "你所用的服务不提供共享。",
    phone: {
        title: "手机上的教练",
        what: "对局时在手机上查看计划、任务和提示。下一局结束后自动停止。",
        open: "在手机上显示",
        creating: "正在创建链接…",
        whoSees: "知道这个链接的人都能看到你的计划、任务和提示，直到对局结束或你停止共享。",
        reconnecting: (why: string) => `手机暂时收不到新内容，正在重试：${why}`,
        ended: "对局已结束，手机不再收到新内容。",
    },
};
export const en: typeof zh = {
    title: "Share",
    stop: "Stop sharing",
    notOffered: "The service that you use doesn't offer sharing.",
    phone: {
        title: "The coach on your phone",
        what: "Read your plan, tasks and tips on your phone while you play. It ends by itself after your next match.",
        open: "Show on my phone",
        creating: "Making the link…",
        whoSees: "Whoever has this link sees your plan, tasks and tips until the match ends or you stop sharing.",
        reconnecting: (why: string) => `Your phone gets nothing new at the moment; trying again. ${why}`,
        ended: "The match is over, and your phone gets nothing new.",
    },
};
