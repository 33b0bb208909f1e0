const unjudged = {
    no_visual: "这几局没有看到它要看的画面",
    no_jungle_decisions: "这几局没有打野判断的记录",
    not_recorded: "它依据的情况不会被录下来",
};
export const zh = {
    tryIt: "用我最近的对局试一试",
    trying: "正在重放最近的对局，最多十秒…",
    tryAgain: "再试一次",
    ago: (matches: number) => (matches === 0 ? "上一局" : `${matches + 1} 局前`),
    silent: (matches: number, all: boolean) => (all ? "这几局里都不会出声。" : `另外 ${matches} 局里不会出声。`),
    unjudged: (matches: number, reason: keyof typeof unjudged) => `有 ${matches} 局无法判断：${unjudged[reason]}。`,
    looked: (matches: number) => `看了你最近录下的 ${matches} 局。`,
    notForHim: (matches: number) => `其中 ${matches} 局你用的英雄或位置不适用这个方案。`,
    notRecorded: (matches: number) => `有 ${matches} 局没有录完整，看不了。`,
    incomplete: "时间不够，只看了一部分对局。",
    noAccount: "还不知道你的英雄联盟账号。打开一次客户端后再试。",
    none: "还没有录下的对局。",
    toRecording: "录制设置",
    errors: { account_changed: "刚换了账号，请再试一次。" },
};
const unjudgedInEnglish: typeof unjudged = {
    no_visual: "what it watches on the screen wasn't seen",
    no_jungle_decisions: "what the coach judged for the jungler wasn't kept",
    not_recorded: "what it waits for isn't recorded",
};
const count = (matches: number) => (matches === 1 ? "1 match" : `${matches} matches`);
export const en: typeof zh = {
    tryIt: "Try it on my last matches",
    trying: "Playing your last matches again. This may take ten seconds…",
    tryAgain: "Try again",
    ago: (matches) => (matches === 0 ? "Last match" : `${matches + 1} matches ago`),
    silent: (matches, all) => (all ? "It would have stayed silent." : `It would have stayed silent in ${count(matches)}.`),
    unjudged: (matches, reason) => `It can't be judged in ${count(matches)}: ${unjudgedInEnglish[reason]}.`,
    looked: (matches) => `Tried on the ${matches === 1 ? "last match" : `last ${matches} matches`} that you recorded.`,
    notForHim: (matches) => `In ${count(matches)} you played a champion or role that this plan isn't for.`,
    notRecorded: (matches) => `The recording of ${count(matches)} isn't complete enough.`,
    incomplete: "There was time for some of your matches only.",
    noAccount: "Your League account isn't known yet. Open the League client once, then try again.",
    none: "You have no recorded match yet.",
    toRecording: "Recording settings",
    errors: { account_changed: "Your account has just changed. Please try again." },
};
