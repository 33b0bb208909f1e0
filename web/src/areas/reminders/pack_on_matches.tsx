import { useState } from "preact/hooks";
import type { Failure } from "../../shared/call";
import { matchTime } from "../../shared/formats";
import { Button, Failed, Notice, State } from "../../shared/parts";
import { open } from "../../shared/router";
import { useSource } from "../../shared/source";
import { useTexts } from "../../shared/texts";
import { usePlayers } from "../matches/matches";
import { history } from "../matches/recordings";
import { type Density, outcomeOf, type PackTrial, tryPack } from "./pack_trial";
import * as texts from "./pack_trial_texts";
import { preferences } from "./preferences";
import type { Rule } from "./reminder_library";

/** Of a plan's code, or of the player's own plan, whose code is made when he asks. */
export const usePackTrial = (code: string | (() => Promise<string>)) => {
    const [known, setKnown] = useState<{ trial?: PackTrial; refused?: Failure; busy?: boolean }>({});
    const start = () => {
        setKnown({ busy: true });
        return Promise.resolve(typeof code === "string" ? code : code()).then(tryPack).then(
            (trial) => setKnown({ trial }),
            (refused) => setKnown({ refused }),
        );
    };
    const density: Density = useSource(preferences).value?.reminderDensity ?? "standard";
    return { ...known, density, start };
};
type Trial = ReturnType<typeof usePackTrial>;

/** Nobody is offered a trial that has no match to go by. */
const useHasMatches = () => {
    const { value, failure } = usePlayers(history);
    return value ? value.matches.length > 0 : failure !== undefined && failure.code !== "history_account_unavailable";
};

/** Starts the trial, and says on which matches it rests. */
export const TrialOfPack = ({ trial, refused, busy, density, start }: Trial) => {
    const t = useTexts(texts);
    const hasMatches = useHasMatches();
    if (busy) return <State kind="loading" text={t.trying} />;
    if (refused) return <Failed failure={refused} again={start} errors={t.errors} />;
    if (!trial) return hasMatches ? <Button do={start}>{t.tryIt}</Button> : null;
    const { games, incomplete, missingRecordingCount } = trial;
    if (!games.length)
        return incomplete ? (
            <Notice tone="info" text={t.noAccount} action={{ text: t.tryAgain, do: start }} />
        ) : (
            <Notice tone="info" text={t.none} action={{ text: t.toRecording, do: () => open("/settings/recording") }} />
        );
    const notForHim = games.filter((game) => game.byDensity?.[density].rules?.length === 0).length;
    const judged = games.length - missingRecordingCount;
    const said = [
        judged > 0 && t.looked(judged),
        notForHim > 0 && t.notForHim(notForHim),
        missingRecordingCount > 0 && t.notRecorded(missingRecordingCount),
        incomplete && t.incomplete,
    ];
    return <p class="reminder-note">{said.filter(Boolean).join(" ")}</p>;
};

/** When a reminder of the pack would have spoken. */
export const TrialOfRule = ({ rule, trial, density }: { rule: Partial<Rule> } & Trial) => {
    const t = useTexts(texts);
    if (!trial?.games.some(({ available }) => available)) return null;
    const { spoke, silent, unjudged } = outcomeOf(rule, trial, density);
    return (
        <ul class="rule-trial">
            {spoke.map(({ gameId, ago, times }) => (
                <li key={gameId}>
                    <span>{t.ago(ago)}</span> <b>{times.map(matchTime).join(" · ")}</b>
                </li>
            ))}
            {silent > 0 && <li>{t.silent(silent, !spoke.length && !unjudged.length)}</li>}
            {unjudged.map(({ reason, matches }) => (
                <li key={reason}>{t.unjudged(matches, reason)}</li>
            ))}
        </ul>
    );
};
