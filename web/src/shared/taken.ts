import * as texts from "./taken_texts";
import { useTexts } from "./texts";

export type Taker = "you" | "ours" | "theirs" | "unknown";

/** A great monster or a building that fell, in the player's words. The official timeline's kinds name it. */
export const takenWords = (what: string | null | undefined, by: Taker) => {
    const t = useTexts(texts);
    return t[by](t.things[what ?? ""] ?? t.other);
};
