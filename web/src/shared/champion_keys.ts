import keys from "champion-keys";
import { championName } from "./champions";

/** However a document writes it: "TwistedFate", "twistedfate". */
export const plainKey = (key: string) => key.toLowerCase().replace(/[^a-z0-9]/g, "");
const ids = new Map(keys.map(([key, id]) => [plainKey(key), id]));

/** Of a champion's key, such as reminders and the game itself name him by. */
export const championId = (key: string) => ids.get(plainKey(key));
export const championKey = (id: number) => keys.find(([, each]) => each === id)?.[0];
export const championNamed = (key: string, given?: string | null) => championName(championId(key), given ?? key);
