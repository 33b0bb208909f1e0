import { useState } from "preact/hooks";
import { call, type Failure } from "../../shared/call";
import { roleNames } from "../../shared/champion_pool";
import { wordsFor } from "../../shared/errors";
import { dayAndTime } from "../../shared/formats";
import { List, OneOf, Section } from "../../shared/parts";
import { open } from "../../shared/router";
import { source, useSource } from "../../shared/source";
import { currentLocale, useTexts } from "../../shared/texts";
import { allGoals, goalTexts, type Outcome, tierName, type TrainingGoal } from "../../shared/training";
import * as texts from "./training_texts";
import { type TrainedMatch, weeksOf } from "./weeks";

interface Profile extends TrainingGoal {
    /** Players are asked to train at all. */
    offered: boolean;
    weeklyHistory: { matches: TrainedMatch[] };
}

const profile = source<Profile>({ ask: "training_challenge_get_profile", event: "tarn:training-challenge-profile-update", brings: "value" });

const Goal = ({ goal }: { goal: Profile }) => {
    const t = useTexts(texts);
    const [failure, setFailure] = useState<Failure>();
    const { id, tier, successTarget, streakTarget, progress, state, recentMatches } = goal;
    const told = goalTexts(id);
    const roles = currentLocale() === "en-US" ? roleNames.en : roleNames.zh;
    const choose = (challengeId: string) =>
        void call("training_challenge_set_active", { payload: { challengeId } }).then(() => setFailure(undefined), setFailure);
    const weeks = weeksOf(goal.weeklyHistory.matches, Date.now());
    return (
        <Section title={t.title} note={tierName(id, tier)}>
            <OneOf
                label={t.choose}
                value={id}
                options={allGoals.map(({ id: value, role }) => ({ value, text: goalTexts(value)!.title, group: roles[role] }))}
                change={choose}
            />
            {failure && <p class="failed">{wordsFor(failure, t.errors)}</p>}
            <p class="growth-note">{told?.summary}</p>
            <p class="growth-note">{state === "completed" ? t.done : t.streak(successTarget, streakTarget, progress.currentStreak)}</p>
            {recentMatches.length > 0 && (
                <List
                    items={recentMatches}
                    row={({ recordedAtMs, outcome, successes }) => (
                        <div key={recordedAtMs} class="growth-match">
                            <span>{dayAndTime(recordedAtMs)}</span>
                            <b data-outcome={outcome satisfies Outcome}>{t.outcomes[outcome]}</b>
                            <span>{successes}</span>
                        </div>
                    )}
                    open={({ matchId }) => matchId && open(`/matches/${matchId}/review`)}
                />
            )}
            {weeks.map(({ met, counted }, weeksAgo) => counted > 0 && <p class="growth-note">{t.weeks[weeksAgo]!(met, counted)}</p>)}
        </Section>
    );
};

/** What the player trains. Nothing where that isn't offered. */
export const Training = () => {
    const { value } = useSource(profile);
    return value?.offered ? <Goal goal={value} /> : null;
};
