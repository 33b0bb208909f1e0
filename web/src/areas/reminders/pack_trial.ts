import { Failure } from "../../shared/call";
import { question, type Rule } from "./reminder_library";

/** What a reminder would have done in a match. */
export interface TriedRule {
    /** Of the trial alone: the reminder is known by its name and text. */
    ruleId: string;
    name: string | null;
    text: string | null;
    /** Seconds of the match; null when the recording can't tell. */
    gameTimes: number[] | null;
    inactiveAtDensity: boolean;
    unavailableReason?: "no_visual" | "no_jungle_decisions" | "not_recorded";
}

export interface TriedMatch {
    gameId: string;
    available: boolean;
    unavailableReason: "no_recording" | "recording_inputs_unavailable" | null;
    /** Those that were in force for his champion and role; empty when the whole plan is for somebody else. */
    rules: TriedRule[] | null;
    /** The minimap was seen all the time. */
    visualAvailable: boolean;
    byDensity?: Record<"quiet" | "standard" | "detailed", TriedMatch>;
}

export interface PackTrial {
    /** The latest first. */
    games: TriedMatch[];
    missingRecordingCount: number;
    missingVisualCount: number;
    /** Only these matches were looked at; without any, nobody knows whose they would be. */
    incomplete: boolean;
}

/** May take ten seconds. */
export const tryPack = async (code: string): Promise<PackTrial> => {
    const answer = await question("backtest_pack", { code });
    if ("error" in answer) throw new Failure(answer.error);
    return answer;
};

export type Density = "quiet" | "standard" | "detailed";

/** How a reminder of the plan did over all matches that could be judged. */
export interface Outcome {
    /** Where it would have spoken; `ago` counts the matches since. */
    spoke: { gameId: string; ago: number; times: number[] }[];
    silent: number;
    unjudged: { reason: NonNullable<TriedRule["unavailableReason"]>; matches: number }[];
}

export const outcomeOf = (rule: Partial<Rule>, { games }: PackTrial, density: Density): Outcome => {
    const forms = rule.branches?.length ? rule.branches : [rule];
    const isIts = ({ name, text }: TriedRule) => forms.some((form) => (form.name ?? null) === name && (form.text ?? null) === text);
    const outcome: Outcome = { spoke: [], silent: 0, unjudged: [] };
    games.forEach((game, ago) => {
        if (!game.available) return;
        const tried = (game.byDensity?.[density] ?? game).rules!.filter(isIts);
        const times = tried.flatMap(({ gameTimes }) => gameTimes ?? []).sort((one, other) => one - other);
        const reason = tried.find(({ gameTimes }) => !gameTimes)?.unavailableReason;
        if (times.length) return outcome.spoke.push({ gameId: game.gameId, ago, times });
        if (!reason) return (outcome.silent += 1);
        const same = outcome.unjudged.find((each) => each.reason === reason);
        return same ? (same.matches += 1) : outcome.unjudged.push({ reason, matches: 1 });
    });
    return outcome;
};
