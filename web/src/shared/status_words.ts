import { statusInEnglish } from "./status_english";
import * as texts from "./status_texts";
import { currentLocale, useTexts } from "./texts";

/** What a status says itself, where it does: it comes in Chinese. */
export const ownStatusWords = (label?: string | null) => (currentLocale() === "zh-CN" ? label : statusInEnglish(label || "")) || "";

export const statusWords = (tone: keyof typeof texts.zh, label?: string | null) => ownStatusWords(label) || useTexts(texts)[tone];

/** What recordings keep of the coach's words: a status is in Chinese there, as "situation：options". */
export const toldWords = (text: string) => {
    if (currentLocale() === "zh-CN") return text;
    const parts = text.split("：").map(statusInEnglish);
    return parts.every(Boolean) ? parts.join(": ") : text;
};
