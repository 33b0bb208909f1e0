import type { Failure } from "./call";
import { tellSupport } from "./reports";
import { useTexts } from "./texts";

// What the program's codes mean to the player, for those that every page can meet.
const codes = {
    auth_required: "signedOut",
    login_required: "signedOut",
    authentication_required: "signedOut",
    missing_auth_token: "signedOut",
    lcu_not_connected: "clientClosed",
    lcu_unavailable: "clientClosed",
    lcu_credentials_unavailable: "clientClosed",
    not_offered: "notOffered",
    timed_out: "tooSlow",
    timeout: "tooSlow",
    connect: "noNetwork",
    disk_full: "diskFull",
} as const;

export const zh = {
    signedOut: "登录后才能查看。",
    clientClosed: "打开英雄联盟客户端后才能查看。",
    notOffered: "这需要 Tarnivel 在线服务。",
    tooSlow: "等了太久没有回应，请再试一次。",
    noNetwork: "网络连接失败，请检查网络后再试。",
    diskFull: "磁盘满了。腾出一些空间后再试。",
    unknown: "没有成功，请再试一次。",
};
export const en: typeof zh = {
    signedOut: "Sign in to see this.",
    clientClosed: "Open the League client to see this.",
    notOffered: "This needs Tarnivel's online service.",
    tooSlow: "No answer in time. Please try again.",
    noNetwork: "No connection. Check your network and try again.",
    diskFull: "The disk is full. Make some room and try again.",
    unknown: "That didn't work. Please try again.",
};

export const meaningOf = (code: string) => (Object.hasOwn(codes, code) ? codes[code as keyof typeof codes] : "unknown");

const texts = { zh, en };
const reported = new Set<string>();

/** A code without words is a gap in a page: the program writes it down, once. */
const report = ({ code, stack = "" }: Failure) => {
    if (reported.has(code)) return;
    reported.add(code);
    tellSupport("window_error", { message: `no words for "${code}"`, stack });
};

/** Why a change wasn't saved, where the player can do something about it; else the page's own sentence. */
export const whyNotSaved = ({ code }: Failure, otherwise: string) => (meaningOf(code) === "diskFull" ? useTexts(texts).diskFull : otherwise);

/** The sentence for a failure: the page's own, found by its code, or a common one. */
export const wordsFor = (failure: Failure, own: Partial<Record<string, string>> = {}) => {
    const found = Object.hasOwn(own, failure.code) ? own[failure.code] : undefined;
    if (found) return found;
    const meaning = meaningOf(failure.code);
    if (meaning === "unknown") report(failure);
    return useTexts(texts)[meaning];
};
