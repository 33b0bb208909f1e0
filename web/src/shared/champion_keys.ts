import keys from "champion-keys";
import { championName } from "./champions";
import { currentLocale } from "./texts";

/** However a document writes it: "TwistedFate", "twistedfate". */
export const plainKey = (key: string) => key.toLowerCase().replace(/[^a-z0-9]/g, "");
const ids = new Map(keys.map(([key, id]) => [plainKey(key), id]));

/** Of a champion's key, such as reminders and the game itself name him by. */
export const championId = (key: string) => ids.get(plainKey(key));
export const championNamed = (key: string, given?: string | null) => championName(championId(key), given ?? key);

const options = new Map(["zh-CN", "en-US"].map((locale) => [locale, [] as { value: string; text: string; also: string }[]]));

/** All champions, by their names. Sorting them takes longer than drawing a page, so it is done once. */
export const championOptions = () => {
    const known = options.get(currentLocale())!;
    if (!known.length) {
        const { compare } = new Intl.Collator(currentLocale());
        known.push(...keys.map(([key, id]) => ({ value: plainKey(key), text: championName(id, key), also: key })));
        known.sort((one, other) => compare(one.text, other.text));
    }
    return known as readonly (typeof known)[number][];
};
