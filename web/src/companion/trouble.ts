import { call } from "../shared/call";
import { hearingTrouble } from "../shared/hearing_trouble";
import type { zh } from "./texts";

/** A group of the settings. */
export type Group = "account" | "voice-input";

const mendedIn: Partial<Record<string, Group>> = { notSetUp: "voice-input", noMicrophone: "voice-input", auth_required: "account" };

export const openSettings = (group: Group) => call("companion_open_settings", { group });

/** What to tell the player about a failure, and where he can do something about it. */
export const troubleIn = (t: typeof zh, code: string) => {
    const name = hearingTrouble(code);
    return { text: wordsFor(t, code, name), settings: mendedIn[name] };
};

const wordsFor = (t: typeof zh, code: string, name: string) => {
    if (Object.hasOwn(t.troubles, name)) return t.troubles[name as keyof typeof t.troubles];
    const isChinese = /\p{Script=Han}/u.test(code);
    const isSentence = isChinese ? /\p{Script=Han}/u.test(t.again) : code.includes(" ");
    return isSentence ? code : t.again;
};
