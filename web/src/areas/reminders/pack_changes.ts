import type { Pack, Rule } from "./reminder_library";

/** What the player would hear and see of a reminder, and when. */
export type WordsOf = (rule: Partial<Rule>) => string[];

export interface PackChanges {
    /** What stood in the place of a pack's reminder; null for a new one. Those that are the same aren't here. */
    before: Map<Partial<Rule>, string[] | null>;
    /** Reminders that only the plan has. */
    gone: Rule[];
}

const nameOf = ({ name }: Partial<Rule>) => name?.trim() || undefined;

/** How a pack differs from the plan that it says to be a newer version of, as far as anyone can hear or read it. */
export const changesOf = (pack: Pack, plan: Rule[], wordsOf: WordsOf): PackChanges => {
    const left = plan.map((rule) => ({ rule, words: wordsOf(rule), text: wordsOf(rule).join("\n") }));
    const take = (fits: (other: (typeof left)[number]) => boolean) => {
        const index = left.findIndex(fits);
        return index < 0 ? undefined : left.splice(index, 1)[0];
    };
    const before: PackChanges["before"] = new Map();
    const others = pack.rules.filter((rule) => !take(({ text }) => text === wordsOf(rule).join("\n")));
    for (const rule of others) before.set(rule, take((other) => nameOf(rule) !== undefined && nameOf(other.rule) === nameOf(rule))?.words ?? null);
    return { before, gone: left.map(({ rule }) => rule) };
};
