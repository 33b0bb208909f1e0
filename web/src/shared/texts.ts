export type Locale = "zh-CN" | "en-US";

/** What a file `texts.ts` exports: everything that a page says, in both languages. */
interface Texts<T> {
    zh: T;
    en: T;
}

let locale: Locale = "zh-CN";

/** The language in which the page speaks from the next drawing on. */
export const speakIn = (chosen: Locale) => {
    locale = chosen;
};
export const currentLocale = () => locale;

/** Call it while drawing: the page is drawn anew when the player changes his language. */
export const useTexts = <T>(texts: Texts<T>): T => {
    learn(texts, texts.zh, texts.en);
    return locale === "en-US" ? texts.en : texts.zh;
};

const known = new WeakSet<object>();
const translations = new Map<string, string>();

const learn = (source: object, zh: unknown, en: unknown) => {
    if (known.has(source)) return;
    known.add(source);
    const pair = (one: unknown, other: unknown) => {
        if (typeof one === "string" && typeof other === "string") {
            translations.set(one, other);
            translations.set(other, one);
        } else if (one && other && typeof one === "object" && typeof other === "object")
            for (const [key, value] of Object.entries(one)) pair(value, (other as Record<string, unknown>)[key]);
    };
    pair(zh, en);
};

/** A text that a page has shown, in the other language: who knows a setting by its English name finds it in Chinese. */
export const inOtherLanguage = (text: string) => translations.get(text) ?? "";
