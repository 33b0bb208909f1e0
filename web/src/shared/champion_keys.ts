import keys from "champion-keys";
import { championName } from "./champions";
import { currentLocale } from "./texts";

/** However a document writes it: "TwistedFate", "twistedfate". */
export const plainKey = (key: string) => key.toLowerCase().replace(/[^a-z0-9]/g, "");
const ids = new Map(keys.map(([key, id]) => [plainKey(key), id]));

/** Of a champion's key, such as reminders and the game itself name him by. */
export const championId = (key: string) => ids.get(plainKey(key));
export const championNamed = (key: string, given?: string | null) => championName(championId(key), given ?? key);

export const championOptions = () =>
    keys
        .map(([key, id]) => ({ value: plainKey(key), text: championName(id, key), also: key }))
        .sort((one, other) => one.text.localeCompare(other.text, currentLocale()));
