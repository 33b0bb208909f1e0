import { useState } from "preact/hooks";
import { steadyNow } from "../../shared/clock";
import { coachFeatures } from "../../shared/coach_features";
import { useEnd, useEvent, useKept } from "../../shared/hooks";
import { useSource } from "../../shared/source";
import { currentLocale, useTexts } from "../../shared/texts";
import { Clauses } from "../clauses";
import { Panel } from "../panel";
import { readMs, Reason } from "../reason";
import { type Fight, fightOf, type Readiness, type Taskbar, toneOf } from "./fight";
import { goalTexts, type TrainingGoal, type TrainingToast } from "../../shared/training";
import { type Brief, detailInEnglish, displayed, type PhaseRating, type Quests, questsAfter, type QuestState, type Task, type WonPoints } from "./quests";
import * as texts from "./texts";

const holdMs = 10_000; // tasks come again every three seconds
const briefMs = 15_000; // two sentences and their reasons
const newsMs = 90_000; // a brief that the player hasn't come to see by then is old
const mostWon = 2;

/** Also while the player looks elsewhere. */
export const useQuests = () => {
    const [quests, setQuests] = useState<Quests & { until?: number }>({ tasks: [] });
    useEvent<QuestState>("tarn:quest-runtime-state-update", (state) =>
        setQuests((before) => ({ ...questsAfter(before, state), until: steadyNow() + holdMs })),
    );
    useEnd(quests.until, () => setQuests(({ until, training, ...last }) => ({ ...last, tasks: [] })));
    return quests;
};

/** Comes once, perhaps while the player looks elsewhere. */
export const useBrief = () => {
    const [brief, setBrief] = useState<Brief & { until: number }>();
    useEvent<Brief>("tarn:quest-opening-brief-update", (told) => setBrief({ ...told, until: steadyNow() + newsMs }));
    const end = () => setBrief(undefined);
    useEnd(brief?.until, end);
    return { brief, end };
};

/** A new plan brings all points of the match once more: the newest are enough. Those of one task are one line. */
const useWonPoints = () => {
    const [won, setWon] = useState<(WonPoints & { until: number })[]>([]);
    useEvent<WonPoints>("tarn:quest-progress-toast", (news) =>
        setWon((before) => {
            const same = before.find(({ taskName }) => taskName && taskName === news.taskName);
            const sum = same && { points: (same.points ?? 0) + (news.points ?? 0), label: undefined };
            return [...before.filter((each) => each !== same), { ...news, ...sum, until: steadyNow() + readMs }].slice(-mostWon);
        }),
    );
    useEnd(won[0]?.until, () => setWon(([, ...later]) => later));
    return won;
};

const useMetGoal = () => {
    const [goal, setGoal] = useState<TrainingToast & { until: number }>();
    useEvent<TrainingToast>("tarn:training-challenge-toast", (toast) => setGoal({ ...toast, until: steadyNow() + readMs }));
    useEnd(goal?.until, () => setGoal(undefined));
    return goal;
};

/** Said once the first part of the match is over. */
const usePhaseRating = () => {
    const [rating, setRating] = useState<PhaseRating & { until: number }>();
    useEvent<PhaseRating>("tarn:quest-phase-rating-update", (news) => setRating({ ...news, until: steadyNow() + readMs }));
    useEnd(rating?.until, () => setRating(undefined));
    return rating;
};

const useFight = () => {
    const [fight, setFight] = useState<Fight>();
    useEvent<Taskbar>("tarn:teamfight-taskbar-update", (taskbar) => setFight(fightOf(taskbar, steadyNow())));
    useEnd(fight?.until, () => setFight(undefined));
    return fight;
};

const isEnglish = () => currentLocale() === "en-US";

const TaskLine = (task: Task) => {
    const t = useTexts(texts);
    const detail = isEnglish() ? detailInEnglish(task, texts.englishLabels) : task.detail;
    const { points, grade } = task;
    return (
        <li class="task" data-tone={task.tone}>
            <span>{task.text}</span>
            {points !== undefined && <b>{t.rating(points, grade)}</b>}
            {detail && <small>{detail}</small>}
        </li>
    );
};

const WonLine = ({ title, label, taskName, points }: WonPoints) => {
    const t = useTexts(texts);
    const reason = !isEnglish() && label && label.replace(/^\d+:\d+ /, ""); // it is now
    return (
        <li class="points">
            {taskName ? t.won(taskName, points ?? 0) : title.replace("✅", "") /* not every system can draw it */}
            {reason && <small>{reason}</small>}
        </li>
    );
};

const TrainingLine = ({ id, successTarget, progress: { successes } }: TrainingGoal) => (
    <li data-tone={successes >= successTarget ? "go" : "stable"}>
        {goalTexts(id)?.title} {successes}/{successTarget}
    </li>
);

const ReadinessLine = ({ status, label, short }: Readiness) => {
    const inWords = useTexts(texts).readiness[status];
    const own = currentLocale() === "zh-CN" && label;
    return <TaskLine id={status} tone={toneOf[status]} text={own || inWords} detail={(own && short) || ""} />;
};

const BriefLines = ({ brief: { caption, text, reasons }, end }: { brief: Brief; end: () => void }) => {
    const [until] = useState(() => steadyNow() + briefMs);
    useEnd(until, end);
    return (
        <li class="brief">
            <b>{caption}</b>
            <Clauses text={text} />
            {reasons.map((reason) => (
                <small>
                    <Clauses text={reason} />
                </small>
            ))}
        </li>
    );
};

interface Log {
    quests: Quests;
    news: ReturnType<typeof useBrief>;
}

/** In a fight only its own tasks matter. While there is a brief to read, the tasks that it is about wait. */
export const QuestLog = ({ quests: { tasks, absence, training }, news: { brief, end } }: Log) => {
    const t = useTexts(texts);
    const { value: features } = useSource(coachFeatures);
    const won = useWonPoints();
    const goal = useMetGoal();
    const rating = usePhaseRating();
    const fight = useFight();
    const [told, setTold] = useKept<string[]>("reasons told", []);
    const reason = absence && !absence.isPassing && !told.includes(absence.key) && t.reasons[absence.reason];
    if (fight)
        return (
            <Panel list id="quest-log" class="quests fight">
                {fight.readiness && <ReadinessLine {...fight.readiness} />}
                {fight.tasks.map((task) => (
                    <TaskLine key={task.id} {...task} />
                ))}
            </Panel>
        );
    if (!brief && !tasks.length && !won.length && !reason && !training && !goal && !rating) return null;
    return (
        <Panel list id="quest-log" class="quests">
            {rating && (
                <li class="points">
                    {t.phaseRated(t.phases[rating.phaseId] ?? t.phases.early_plan!, rating.overallGrade)}
                    <small>{t.points(rating.overallRawScore)}</small>
                </li>
            )}
            {reason && <Reason key={absence.key} text={reason} end={() => setTold([...told, absence.key])} />}
            {brief ? <BriefLines key={brief.text} brief={brief} end={end} /> : displayed(tasks, features?.questDisplayMode).map((task) => <TaskLine key={task.id} {...task} />)}
            {training && <TrainingLine {...training} />}
            {won.map((points) => (
                <WonLine {...points} />
            ))}
            {goal && (
                <li class="points">
                    {goal.title}
                    <small>{goalTexts(goal.challengeId)?.title}</small>
                </li>
            )}
        </Panel>
    );
};
