import type { CoachFeatures } from "../../shared/coach_features";
import type { TrainingGoal } from "../../shared/training";

/** "tarn:quest-runtime-state-update": the player's tasks in this match, or why there are none. */
export interface QuestState {
    state: "available" | "unavailable";
    gameId?: string | number | null;
    unavailable?: { reason: string } | null;
    compactLines?: CompactLine[];
    tasksById?: Record<string, TaskRecord>;
    selectedTaskId?: string | null;
    trainingChallenge?: TrainingGoal | null;
}

interface CompactLine {
    taskId: string;
    /** "保底 稳住 4分·C｜推进中｜少死": what it is, how it goes, what to watch for */
    text?: string | null;
    statusLight?: { tone?: string } | null;
}

/** What a line is made from. The plan's own words are in the player's language, the labels always in Chinese. */
interface TaskRecord {
    name: string;
    importanceLabel: string;
    statusLabel: string;
    representativeMetric: string;
    rawScore?: number;
    /** A letter; or why there is none yet */
    grade?: string;
}

/** "tarn:quest-phase-rating-update": how the tasks of a part of the match went. */
export interface PhaseRating {
    phaseId: string;
    overallRawScore: number;
    overallGrade: string;
}

/** The labels in English */
export type Labels = Record<string, string>;

/** "tarn:quest-progress-toast" */
export interface WonPoints {
    title: string;
    label?: string | undefined;
    taskName?: string;
    points?: number;
}

/** "tarn:quest-opening-brief-update": what the tasks of a new plan are about; once for each phase of the match. */
export interface Brief {
    caption: string;
    text: string;
    reasons: string[];
}

export interface Task {
    id: string;
    tone?: string;
    text: string;
    detail: string;
    /** What he has won with it so far, and what that is worth */
    points?: number;
    grade?: string;
    /** The one that matters most now */
    isSelected?: boolean;
    record?: TaskRecord;
}

export interface Quests {
    tasks: Task[];
    /** What the player trains in this match */
    training?: TrainingGoal;
    /** Why there are none; a key for each match and reason */
    absence?: { reason: string; key: string; isPassing: boolean };
}

/** Some tasks are advice that nobody rates, others get their grade only from some minute on. */
const ratingOf = ({ rawScore: points, grade }: Partial<TaskRecord> = {}) => {
    if (grade === undefined || grade === "informational") return {};
    return grade !== "pending" ? { points, grade } : points ? { points } : {};
};

/** The selected one comes first. */
const tasksOf = ({ state, compactLines = [], tasksById, selectedTaskId }: QuestState): Task[] => {
    if (state !== "available") return [];
    const isSelected = ({ taskId }: CompactLine) => taskId === selectedTaskId;
    return [...compactLines.filter(isSelected), ...compactLines.filter((line) => !isSelected(line))].flatMap((line) => {
        const [text, ...rest] = (line.text ?? "").split("｜");
        const detail = rest.filter(Boolean).join("｜");
        const record = tasksById?.[line.taskId];
        const task = { id: line.taskId, tone: line.statusLight?.tone, text: record?.name || text, detail, record, isSelected: isSelected(line) };
        return text ? [{ ...task, ...ratingOf(record) }] : [];
    });
};

/** As much as the player wants to read: the first one alone, all with the selected one's words, or with those of each. */
export const displayed = (tasks: Task[], display: CoachFeatures["questDisplayMode"] = "standard") => {
    if (display === "detailed") return tasks;
    const shown = display === "minimal" ? tasks.slice(0, 1) : tasks;
    return shown.map((task) => (task.isSelected ? task : { ...task, detail: "" }));
};

/** What a task says about itself. */
export const detailInEnglish = ({ detail, record }: Task, labels: Labels) => {
    if (!record || !detail) return detail;
    const word = (label: string) => labels[label] ?? label;
    const metric = record.representativeMetric.split("，").map(word).join(", ");
    return [word(record.importanceLabel), word(record.statusLabel), metric].filter(Boolean).join(" · ");
};

// While a plan is on its way this is so for a moment, at the start of a match and again later.
const passing = ["missing_fact_pack", "insufficient_runtime_data"];

/** What is to be read of the latest state. A reason that may pass by itself is worth a word only when it comes again. */
export const questsAfter = (before: Quests, state: QuestState): Quests => {
    const reason = state.unavailable?.reason;
    const training = state.trainingChallenge?.status === "observing" ? state.trainingChallenge : undefined;
    if (!reason) return { tasks: tasksOf(state), training };
    const key = `${state.gameId} ${reason}`;
    return { tasks: [], training, absence: { reason, key, isPassing: passing.includes(reason) && before.absence?.key !== key } };
};
