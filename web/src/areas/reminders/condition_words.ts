import categories from "item-categories";
import { matchTime } from "../../shared/formats";
import { itemName } from "../../shared/items";
import { currentLocale } from "../../shared/texts";
import { championNamed } from "./champions";
import type { zh } from "./condition_texts";
import { formOf, numberIn, partsOf, type Share, slotOf } from "./conditions";
import type { Condition } from "./reminder_library";

type T = typeof zh;

/** One of two texts that a document has beside each other. */
export const inLanguage = (zh: string, en: string) => (currentLocale() === "en-US" ? en : zh);
const itemNamed = (id: unknown) => itemName(Number(id)) || String(id);

export const wordsOf = (t: T, slot: string) => (t.words as Partial<Record<string, Record<string, string>>>)[slot] ?? {};

const players = ["who", "whom", "whose", "is", "has", "actor"];
/** "Enemy Corki" says more than "an enemy". */
const namesPlayer = ({ championKey, position }: Condition, slot: string) => !!championKey && position === "any" && players.includes(slot);

/** Who is compared, where it isn't the same role of both teams. */
const comparedIn = (t: T, { my, enemy }: Condition) => {
    const positions: Partial<Record<string, string>> = { any: "self", team: "any" };
    const names = (team: string, shares: unknown) =>
        (shares as Share[]).map(({ position }) => wordsOf(t, "whom")[`${team} ${positions[position] ?? position}`]).join(t.and);
    return t.compared(names("my", my), names("enemy", enemy));
};

/** What stands in a slot. */
export const shown = (t: T, condition: Condition, slot: string) => {
    if (namesPlayer(condition, slot)) {
        const name = t.champion(condition.team === "my", championNamed(String(condition.championKey)));
        return t.forms[slot]?.(name) ?? name;
    }
    if (slot === "champion") return championNamed(String(condition.championKey));
    if (slot === "item") return condition.itemId === undefined ? String(condition.nameContains) : itemNamed(condition.itemId);
    if (slot === "keystone") return String(condition.keystone);
    const number = numberIn(condition, slot);
    if (condition.kind === "interval" && number && number.value < 60) return `${number.value}${t.units.秒}`;
    if (number) return `${number.isMoment ? matchTime(number.value) : number.value}${t.units[number.unit] ?? ""}`;
    const value = slotOf(slot).read(condition) ?? "any";
    if (slot === "sides" && value === "chosen") return comparedIn(t, condition);
    const category = condition.kind === "item" ? categories[value] : undefined;
    return category ? inLanguage(category.zh, category.en) : (wordsOf(t, slot)[value] ?? value);
};

/** What else a condition asks for that its sentence has no slot for. */
export const more = (t: T, condition: Condition, sentence: string) => {
    const also = [
        condition.dragonType && wordsOf(t, "dragonType")[String(condition.dragonType)],
        condition.turretTier && wordsOf(t, "turretTier")[String(condition.turretTier)],
        condition.championKey && !partsOf(sentence).some((part) => "slot" in part && (part.slot === "champion" || namesPlayer(condition, part.slot))) && championNamed(String(condition.championKey)),
    ];
    return also.filter(Boolean).map((text) => t.also(text as string));
};

export const sentenceOf = (t: T, condition: Condition) => {
    const form = formOf(condition);
    return form && { form, sentence: (t.sentences as Record<string, string>)[form]! };
};

/** What would say "any" in the brackets at the end says nothing. */
const withoutAny = (condition: Condition, sentence: string) => {
    const [brackets] = sentence.match(/ ?[（(][^（(]*$/) ?? [];
    if (!brackets) return sentence;
    const isAny = (piece: string) =>
        partsOf(piece).every((part) => "slot" in part && (slotOf(part.slot).read(condition) ?? "any") === "any");
    const joint = brackets.endsWith("）") ? "，" : ", ";
    const [open] = brackets.match(/^ ?./)!;
    const kept = brackets.slice(open!.length, -1).split(joint).filter((piece) => !isAny(piece));
    const start = sentence.slice(0, -brackets.length);
    return kept.length ? `${start}${open}${kept.join(joint)}${brackets.at(-1)}` : start;
};

const measures = ["level", "kda"]; // of which nobody has several
const longestDeath = 60; // seconds: who is dead is back by then

/** Which shorter sentence says the same where nothing is to be chosen in it. */
const shortOf = (condition: Condition): keyof T["short"] | undefined => {
    const { kind, value = 0, team, position, compare, metric } = condition;
    const form = formOf(condition);
    if (kind === "base_area" && team === "my") return "home";
    if (form === "stat" && metric === "level" && team === "my" && position === "self" && compare === "gte") return "level";
    if (form === "stat") return measures.includes(String(metric)) ? "measure" : "has";
    if (kind === "nearby_count" && compare === "lte" && value === 0 && metric !== "advantage") return "nobody";
    if (kind === "cannon_wave" && value === 0) return "cannon_wave";
    if (kind === "respawn_within") return (condition.count ?? 1) === 1 ? "respawns" : value >= longestDeath ? "dead" : undefined;
    if (kind === "structure_state" && metric === "turrets_lost" && compare === "gte" && value === 1) return "turret";
    const lead = kind === "team_diff" && Math.abs(value) === 1 && slotOf("lead").read(condition);
    return lead === "ahead" || lead === "behind" ? lead : undefined;
};

/** A condition in words. That somebody is dead can be said by a figure of his, too. */
export const describe = (t: T, said: Condition) => {
    const condition: Condition = said.metric === "isDead" ? { ...said, kind: "life_state", dead: true } : said;
    const found = sentenceOf(t, condition);
    if (!found) return t.unknown;
    const short = shortOf(condition);
    const sentence = withoutAny(condition, short ? t.short[short] : found.sentence);
    const parts = partsOf(sentence).map((part) => ("slot" in part ? shown(t, condition, part.slot) : part.text));
    return t.counted([...parts, ...more(t, condition, sentence)].join(""));
};
