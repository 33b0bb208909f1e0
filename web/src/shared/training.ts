import goals from "training-goals";
import { useLayoutEffect, useState } from "preact/hooks";
import { call, type Failure } from "./call";
import { roles } from "./champion_pool";
import { useEvent } from "./hooks";
import { currentLocale } from "./texts";

/** "training_challenge_v1": a goal, and how far the player has come with it. Its own texts are Chinese; `goalTexts` has both. */
export interface TrainingGoal {
    id: string;
    tier: string;
    attemptLimit: number;
    successTarget: number;
    streakTarget: number;
    state: "active" | "completed";
    /** Of a match that is being played: nothing more counts in it. */
    status?: "observing" | "capped";
    progress: { attempts: number; successes: number; currentStreak: number; matchCompleted: boolean };
    recentMatches: { matchId: string | null; tier: string; outcome: Outcome; attempts: number; successes: number; recordedAtMs: number }[];
}
/** How a match went for it; only the first two count. */
export type Outcome = "completed" | "missed" | "unassessed" | "not_triggered";

/** What he is asked before a match. `statusLabel` is in his language. */
export interface TrainingQuestion {
    sessionKey: string;
    challengeId: string;
    decision: "pending" | "accepted" | "skipped";
    canAccept: boolean;
    statusLabel: string;
}

/** "tarn:training-challenge-toast": he has got further. */
export interface TrainingToast {
    challengeId: string;
    /** In his language */
    title: string;
}

export const allGoals = roles.flatMap((role) => Object.entries(goals).flatMap(([id, goal]) => (goal!.role === role ? [{ id, role }] : [])));

export const goalTexts = (id: string) => {
    const goal = goals[id];
    return currentLocale() === "en-US" ? goal?.en : goal?.zh;
};
export const tierName = (id: string, tier: string) => goalTexts(id)?.tiers[tier] ?? tier;

/** The question with the player's latest answer, and how he gives one. */
export const useTrainingQuestion = (asked: TrainingQuestion | null | undefined) => {
    const [answered, setAnswered] = useState<TrainingQuestion>();
    const [failure, setFailure] = useState<Failure>();
    const take = ({ prompt }: { prompt: TrainingQuestion }) => (setAnswered(prompt), setFailure(undefined));
    useEvent<{ prompt: TrainingQuestion }>("tarn:training-challenge-match-decision-update", take);
    // Until it is another question, or he has swapped his role. What was asked for before he answered may come after it.
    useLayoutEffect(() => setAnswered(undefined), [asked?.sessionKey, asked?.challengeId, asked?.canAccept]);
    const question = answered ?? asked;
    const decide = (decision: "accepted" | "skipped") => {
        const payload = { challengeId: question!.challengeId, sessionKey: question!.sessionKey, decision };
        call<{ prompt: TrainingQuestion }>("training_challenge_set_match_decision", { payload }).then(take, setFailure);
    };
    return { question, failure, decide };
};
