import type { Task } from "./quests";

/** "tarn:teamfight-taskbar-update": what the player is to do in the fight that begins now. Comes again while it lasts. */
export interface Taskbar {
    state: "available" | "unavailable";
    activeTaskIds?: string[];
    tasksById?: Record<string, { compactLine?: string | null; goalText?: string | null }>;
    trigger?: { fightReadiness?: Readiness | null } | null;
    ttlMs?: number;
}

/** Whether he may fight at all; the words are in Chinese. */
export interface Readiness {
    status: "can_take" | "wait_for_team" | "watch" | "do_not_take" | "unknown";
    label?: string | null;
    short?: string | null;
}

export interface Fight {
    readiness?: Readiness;
    tasks: Task[];
    until: number;
}

const usualMs = 15_000;

/** Nothing once the fight is over, or when there is nothing to say about it. */
export const fightOf = ({ state, activeTaskIds = [], tasksById = {}, trigger, ttlMs = usualMs }: Taskbar, now: number): Fight | undefined => {
    if (state !== "available") return undefined;
    const tasks = activeTaskIds.flatMap((id) => {
        const { compactLine, goalText } = tasksById[id] ?? {};
        const text = compactLine || goalText;
        return text ? [{ id, text, detail: "" }] : [];
    });
    const readiness = trigger?.fightReadiness ?? undefined;
    return readiness || tasks.length ? { readiness, tasks, until: now + ttlMs } : undefined;
};

export const toneOf = { can_take: "go", wait_for_team: "prepare", watch: "stable", do_not_take: "danger", unknown: "muted" } as const;
