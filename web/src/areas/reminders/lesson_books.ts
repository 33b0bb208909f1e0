import { source, sources } from "../../shared/source";
import { zh } from "./lesson_texts";
import type { Role, Rule } from "./reminder_library";

interface Catalog {
    /** Every reminder of the player's library, and after them the program's own lessons. */
    cards: Rule[];
    /** The program's own lessons couldn't be fetched. */
    catalogUnavailable: boolean;
    /** The service has none. */
    catalogNotOffered?: boolean;
}

export const catalog = source<Catalog>({
    ask: "coach_voice_control",
    args: { payload: { op: "reminder_books", action: "catalog" } },
});

export interface MatchUp {
    bookId: string;
    opponent: string;
    role: Role | "";
}

/** Ids of lessons. */
interface Selection {
    selected: string[];
    /** Another lesson speaks in their place. */
    overridden: string[];
    catalogUnavailable?: boolean;
    catalogNotOffered?: boolean;
}

const selections = sources((payload: string) => ({ ask: "coach_voice_control", args: { payload: JSON.parse(payload) }, event: "tarn:coach-reminder-rules-changed" }));

/** Which lessons would be told. */
export const selectionFor = (matchUp: MatchUp) =>
    selections(JSON.stringify({ op: "reminder_books", action: "preview", includeOfficial: true, ...matchUp })) as ReturnType<typeof source<Selection>>;

export const isOfficial = ({ teachingOrigin }: Rule) => !!teachingOrigin?.startsWith("builtin_");

/** Lessons without a title carry the program's own, which is Chinese. */
export const nameOf = ({ name, text }: { name?: string | null; text: string }, t: typeof zh) =>
    name === zh.opening ? t.opening : name === zh.situations ? t.situations : name || text;
