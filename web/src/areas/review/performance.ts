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

const fewest = 10;
const shortest = 300; // seconds; shorter ones were never played

/** This match beside the usual one in the same role. Nothing before there are enough of them to call anything usual. */
export const comparison = ({ current, history }: Inputs) => {
    const alike = history.filter(({ role, gameDuration }) => role === current.role && gameDuration >= shortest);
    if (alike.length < fewest) return [];
    return (Object.keys(measures) as Measure[]).flatMap((measure) => {
        const now = measures[measure](current);
        const before = alike.map(measures[measure]).filter((value) => value !== undefined);
        if (now === undefined || before.length < fewest) return [];
        return [{ measure, now, usual: before.reduce((sum, value) => sum + value, 0) / before.length, matches: before.length }];
    });
};
