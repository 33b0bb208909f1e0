import names from "champion-names";
import { currentLocale } from "./texts";

/** What players call a champion; `given` is the program's word for one that is newer than this list. Empty if unknown. */
export const championName = (id: number | null | undefined, given?: string | null) => {
    const [zh, en] = names[id ?? 0] ?? [];
    return (currentLocale() === "en-US" ? en : zh) ?? given ?? "";
};
