import keys from "champion-keys";
import { championName } from "../../shared/champions";
import { currentLocale } from "../../shared/texts";

const plain = (key: string) => key.toLowerCase().replace(/[^a-z0-9]/g, "");
const ids = new Map(keys.map(([key, id]) => [plain(key), id]));

/** Reminders name champions by their keys, such as "twistedfate". */
export const championId = (key: string) => ids.get(plain(key));
export const championNamed = (key: string) => championName(championId(key), key);

export const championOptions = () =>
    keys
        .map(([key, id]) => ({ value: plain(key), text: championName(id, key), also: key }))
        .sort((one, other) => one.text.localeCompare(other.text, currentLocale()));
