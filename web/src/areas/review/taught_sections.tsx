import { useState } from "preact/hooks";
import { call, type Failure } from "../../shared/call";
import { wordsFor } from "../../shared/errors";
import { matchTime } from "../../shared/formats";
import { Section } from "../../shared/parts";
import { sources, useSource } from "../../shared/source";
import { useTexts } from "../../shared/texts";
import { lessonsOf, type RatedTask, type TaughtMatch } from "./taught";
import * as texts from "./taught_texts";

const taughtIn = sources<string, TaughtMatch>((id) => ({
    ask: "mainline_teaching_get_history",
    args: { gameId: Number(id) },
    event: ["tarn:quest-phase-rating-update", "tarn:quest-early-summary-update"], // the tasks were rated
}));

interface Saved {
    directory: string;
    matchAvailable: boolean;
    timelineAvailable: boolean;
}

const savedWords = (t: typeof texts.en, { directory, matchAvailable, timelineAvailable }: Saved) => {
    const missing = [...(matchAvailable ? [] : [t.match]), ...(timelineAvailable ? [] : [t.timeline])];
    return missing.length ? t.savedWithout(missing.join(t.and), directory) : t.saved(directory);
};

/** What the coach taught in the match; all that went into it can be had as files. */
export const Taught = ({ id }: { id: string }) => {
    const t = useTexts(texts);
    const { value } = useSource(taughtIn(id));
    const [saved, setSaved] = useState<Saved>();
    const [failure, setFailure] = useState<Failure>();
    const save = () =>
        call<Saved>("mainline_teaching_export_match", { gameId: Number(id) }).then((answer) => {
            setSaved(answer);
            setFailure(undefined);
        }, setFailure);
    if (!value) return null;
    const pauses = (value.pauses ?? []).map(({ startGameTime: at, endGameTime: end }) => ({
        at,
        text: t.paused(end === null ? undefined : matchTime(end - at)),
        fate: undefined,
    }));
    const rows = [...lessonsOf(value), ...pauses].sort((one, other) => (one.at ?? -1) - (other.at ?? -1));
    if (!rows.length) return null;
    return (
        <Section title={t.title} link={{ text: t.save, do: save }}>
            {failure && <p class="failed">{wordsFor(failure, t.errors)}</p>}
            {saved && <p role="status">{savedWords(t, saved)}</p>}
            <ol class="taught">
                {rows.map(({ at, text, fate }) => (
                    <li>
                        <time>{at === null ? t.loading : matchTime(at)}</time>
                        <span>
                            {text}
                            {fate && <small>{t.fates[fate]}</small>}
                        </span>
                    </li>
                ))}
            </ol>
        </Section>
    );
};

const Task = ({ name, grade, rawScore, assessment }: RatedTask) => {
    const t = useTexts(texts);
    const isRated = assessment?.status === "recorded";
    return (
        <div>
            <dt>{name}</dt>
            <dd>
                {isRated && <b>{grade}</b>}
                <small>{isRated ? t.points(rawScore ?? 0) : t.notRated}</small>
            </dd>
        </div>
    );
};

/** How the player's tasks went in each part of the match. */
export const RatedTasks = ({ id }: { id: string }) => {
    const t = useTexts(texts);
    const phases = Object.entries(useSource(taughtIn(id)).value?.questPhases ?? {});
    return (
        <>
            {phases.map(([phase, rated]) => (
                <Section key={phase} title={t.phases[phase] ?? t.tasks} note={rated?.overallGrade ? t.overall(rated.overallGrade) : undefined}>
                    <dl class="compared">
                        {rated?.tasks.map((task) => (
                            <Task key={task.taskId} {...task} />
                        ))}
                    </dl>
                </Section>
            ))}
        </>
    );
};
