import { number, percent, signed } from "../../shared/formats";

/** A match as the program's list keeps it. */
export interface Summary {
    gameDuration: number;
    role?: string;
    cs?: number;
    gold?: number;
    damage?: number | null;
    deaths: number;
    visionScore?: number;
    killParticipation?: number | null;
}

export interface Inputs {
    current: Summary;
    history: Summary[];
}

const aMinute = (value: number | null | undefined, { gameDuration }: Summary) =>
    typeof value === "number" && gameDuration > 0 ? (60 * value) / gameDuration : undefined;

const measures = {
    minions: (match: Summary) => aMinute(match.cs, match),
    gold: (match: Summary) => aMinute(match.gold, match),
    damage: (match: Summary) => aMinute(match.damage, match),
    vision: (match: Summary) => aMinute(match.visionScore, match),
    deaths: ({ deaths }: Summary) => deaths,
    kills: ({ killParticipation }: Summary) => killParticipation ?? undefined,
};
export type Measure = keyof typeof measures;

export const fewest = 10;
const shortest = 300; // seconds; shorter ones were never played

const digits: Record<Measure, number> = { minions: 1, gold: 0, damage: 0, vision: 1, deaths: 1, kills: 0 };
export const valueText = (measure: Measure, value: number) =>
    measure === "kills" ? percent(value) : number(value, Number.isInteger(value) ? 0 : digits[measure]);
export const changeText = (measure: Measure, change: number) =>
    measure === "kills" ? `${signed(100 * change)}%` : signed(change, digits[measure]);

const isPlayed = ({ gameDuration }: Summary) => gameDuration >= shortest;

/** What was measured in the latest matches of the role that the player plays most in them, from the oldest to the newest. */
export const coursesOf = (newestFirst: readonly Summary[]) => {
    const known = newestFirst.filter((match) => isPlayed(match) && match.role && match.role !== "UNKNOWN");
    const countOf = (role?: string) => known.filter((match) => match.role === role).length;
    const [role] = known.map((match) => match.role!).sort((one, other) => countOf(other) - countOf(one));
    const matches = known.filter((match) => match.role === role).slice(0, 2 * fewest).reverse();
    const courses = (Object.keys(measures) as Measure[]).flatMap((measure) => {
        const values = matches.map(measures[measure]).filter((value) => value !== undefined);
        return values.length ? [{ measure, values }] : [];
    });
    return { role, matches: matches.length, courses };
};

export const average = (values: readonly number[]) => values.reduce((sum, value) => sum + value, 0) / values.length;

/** By how much the newer half differs from the older one; undefined until there are enough matches to call it a trend. */
export const trendOf = (values: readonly number[]) => {
    if (values.length < fewest) return undefined;
    const middle = Math.floor(values.length / 2);
    return average(values.slice(middle)) - average(values.slice(0, middle));
};

/** This match beside the usual one in the same role. Nothing before there are enough of them to call anything usual. */
export const comparison = ({ current, history }: Inputs) => {
    const alike = history.filter((match) => match.role === current.role && isPlayed(match));
    if (alike.length < fewest) return [];
    return (Object.keys(measures) as Measure[]).flatMap((measure) => {
        const now = measures[measure](current);
        const before = alike.map(measures[measure]).filter((value) => value !== undefined);
        if (now === undefined || before.length < fewest) return [];
        return [{ measure, now, usual: average(before), matches: before.length }];
    });
};
