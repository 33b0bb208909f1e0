import type { Outcome } from "../../shared/training";

export interface TrainedMatch {
    recordedAtMs: number;
    outcome: Outcome;
}

const dayMs = 86_400_000;
const zoneMs = 8 * 3_600_000; // the program's weeks begin on Monday in UTC+8
const weekOf = (ms: number) => Math.floor((Math.floor((ms + zoneMs) / dayMs) + 3) / 7);

/** This week and the last: in how many matches of those that count the goal was met. */
export const weeksOf = (matches: readonly TrainedMatch[], now: number) =>
    [0, 1].map((weeksAgo) => {
        const counted = matches.filter(
            ({ recordedAtMs, outcome }) => weekOf(now) - weekOf(recordedAtMs) === weeksAgo && (outcome === "completed" || outcome === "missed"),
        );
        return { met: counted.filter(({ outcome }) => outcome === "completed").length, counted: counted.length };
    });
