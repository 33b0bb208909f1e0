import keys from "champion-keys";
import { plainKey } from "../../shared/champion_keys";
import { championName } from "../../shared/champions";
import { currentLocale } from "../../shared/texts";

export { championId, championNamed } from "../../shared/champion_keys";

export const championOptions = () =>
    keys
        .map(([key, id]) => ({ value: plainKey(key), text: championName(id, key), also: key }))
        .sort((one, other) => one.text.localeCompare(other.text, currentLocale()));
