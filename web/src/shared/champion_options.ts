import keys from "champion-keys";
import nicknames from "champion-nicknames";
import { plainKey } from "./champion_keys";
import { championName } from "./champions";
import { currentLocale } from "./texts";

const options = new Map(["zh-CN", "en-US"].map((locale) => [locale, [] as { value: string; text: string; also: string }[]]));

/** All champions, by their names. Sorting them takes longer than drawing a page, so it is done once. */
export const championOptions = () => {
    const known = options.get(currentLocale())!;
    if (!known.length) {
        const { compare } = new Intl.Collator(currentLocale());
        known.push(...keys.map(([key, id]) => ({ value: plainKey(key), text: championName(id, key), also: `${key} ${nicknames[id] ?? ""}` })));
        known.sort((one, other) => compare(one.text, other.text));
    }
    return known as readonly (typeof known)[number][];
};
