import placeholders from "reminder-placeholders";
import { inLanguage } from "./condition_words";

type FillIn = (typeof placeholders)[string];

const replace = (text: string, by: (found: FillIn) => string) =>
    text.replace(/\{(\w+)\}/g, (whole, name: string) => (Object.hasOwn(placeholders, name) ? by(placeholders[name]!) : whole));

/** What any reminder can say: words that the match fills in. */
export const fillIns = () =>
    Object.entries(placeholders)
        .filter(([, { general, hidden, vision }]) => general && !hidden && !vision)
        .map(([value, { zh, en }]) => ({ value, text: inLanguage(zh, en) }));

/** "{item} is ready" as it may sound. */
export const withExamples = (text: string) => replace(text, ({ exampleZh, exampleEn }) => inLanguage(exampleZh, exampleEn));

/** The same for who reads it, "[Item] is ready": what stands there is known only in a match. */
export const withNames = (text: string) => replace(text, ({ zh, en }) => `[${inLanguage(zh, en)}]`);

/** And back again, as who reads it has changed it. */
export const withKeys = (text: string) =>
    text.replace(/\[([^[\]]+)\]/g, (whole, name: string) => {
        const named = Object.entries(placeholders).filter(([, { zh, en }]) => inLanguage(zh, en) === name);
        const [key] = named.find(([, { general }]) => general) ?? named[0] ?? [];
        return key ? `{${key}}` : whole;
    });
