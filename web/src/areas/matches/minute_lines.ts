import { championNamed } from "../../shared/champion_keys";
import { itemName } from "../../shared/items";
import type { Tone } from "../../shared/parts";
import { statusWords, toldWords } from "../../shared/status_words";
import { takenWords } from "../../shared/taken";
import type { zh } from "./minute_texts";
import type { KnownMinute, MatchState, PlayerState, Taken } from "./minutes";

/** One thing that happened. */
export interface Line {
    /** Seconds of the match. */
    at: number;
    text: string;
    /** Who tells it: the match, or the coach, who said it or showed it as a light. */
    by: "match" | "coach";
    tone?: Tone;
}

type Score = "kills" | "deaths" | "assists";
const gained = (now: PlayerState, before: PlayerState | undefined, score: Score) =>
    Math.max(0, (now.scores?.[score] ?? 0) - (before?.scores?.[score] ?? now.scores?.[score] ?? 0));

const isSelf = ({ player_ref }: PlayerState) => player_ref.startsWith("self:");
const isOpponent = ({ player_ref }: PlayerState) => player_ref.startsWith("opponent:");

/** What the players have done from one state to the next. */
const newsOf = (before: MatchState, now: MatchState, t: typeof zh): string[] => {
    const earlier = new Map(before.players?.map((player) => [player.player_ref, player]));
    const all = (now.players ?? []).map((player) => ({ player, before: earlier.get(player.player_ref) }));
    const those = (score: Score) => all.filter(({ player, before }) => gained(player, before, score) > 0).map(({ player }) => player);
    const nameOf = (player: PlayerState) => (isSelf(player) ? t.you : championNamed(player.champion ?? "") || t.somebody);
    const [killers, victims] = [those("kills"), those("deaths")];
    const killed = killers.length === 1 && victims.length === 1 && isOpponent(killers[0]!) !== isOpponent(victims[0]!);
    const news = killed
        ? [t.killed(nameOf(killers[0]!), nameOf(victims[0]!))]
        : victims.map((victim) => (isSelf(victim) ? t.youDied : t.died(nameOf(victim))));
    if (!killed && killers.some(isSelf)) news.push(t.youKilled);
    if (those("assists").some(isSelf)) news.push(t.youAssisted);

    const self = all.find(({ player }) => isSelf(player));
    if (!self?.before) return news;
    const { player, before: past } = self;
    if ((player.level ?? 0) > (past.level ?? Infinity)) news.push(t.level(player.level!));
    const had = past.items && new Map(past.items.map(({ item_id, count }) => [item_id, count]));
    const bought = (player.items ?? []).filter(({ item_id, count }) => had && count > (had.get(item_id) ?? 0));
    const names = bought.map(({ item_id }) => itemName(item_id)).filter(Boolean);
    if (names.length) news.push(t.bought(names.join(t.comma)));
    return news;
};

const minuteMs = 60_000;

const kinds: Partial<Record<string, string>> = {
    DragonKill: "DRAGON",
    BaronKill: "BARON_NASHOR",
    HeraldKill: "RIFTHERALD",
    HordeKill: "HORDE",
    AtakhanKill: "ATAKHAN",
    TurretKilled: "TOWER_BUILDING",
    InhibKilled: "INHIBITOR_BUILDING",
};

const wordsOfTaken = ({ event_name: name, dragon_type: dragon, actor_ref: actor, taken_by: by }: Taken) =>
    takenWords(
        dragon === "Elder" ? "ELDER_DRAGON" : kinds[name],
        actor?.startsWith("self:") ? "you" : by === "team" ? "ours" : by === "opponent" ? "theirs" : "unknown",
    );

/** Several states tell of the same event. */
const ofObjectives = ({ states, start_ms }: KnownMinute) => {
    const taken = new Map(states.flatMap(({ data }) => (data.taken ?? []).map((event) => [`${event.event_id} ${event.event_time_ms}`, event])));
    return [...taken.values()]
        .filter(({ event_time_ms: at }) => at >= start_ms && at < start_ms + minuteMs)
        .map((event): Line => ({ at: event.event_time_ms / 1000, text: wordsOfTaken(event), by: "match" }));
};

const ofMatch = ({ states, start_ms }: KnownMinute, earlier: MatchState | undefined, t: typeof zh) =>
    states.flatMap(({ game_time_ms, data }, index): Line[] => {
        const before = states[index - 1]?.data ?? earlier;
        if (!before || game_time_ms < start_ms || game_time_ms >= start_ms + minuteMs) return [];
        return newsOf(before, data, t).map((text) => ({ at: game_time_ms / 1000, text, by: "match" }));
    });

const tones = ["go", "prepare", "danger", "stable", "muted"];
const isTone = (tone?: string): tone is Tone => !!tone && tones.includes(tone);

/** What a reminder says, by its id; nothing for one that the player doesn't have any more. */
export type ReminderNames = (id: string) => string | undefined;

const ofCoach = ({ decisions, notes }: KnownMinute, t: typeof zh, nameOf: ReminderNames) => {
    let done: Set<string> | undefined; // tasks, at the last time that they were told
    const lines = decisions.flatMap(({ game_time_ms, data: { event_kind, delivery_status, value } }): Line[] => {
        const line = (text: string | undefined, more: Partial<Line> = {}): Line[] =>
            text ? [{ at: game_time_ms / 1000, text, by: "coach", ...more }] : [];
        if (event_kind === "live_guidance_emitted") return line(value?.guidance?.text && t.quoted(value.guidance.text));
        if (event_kind === "teamfight_taskbar_emitted") return line(t.fightTasks);
        if (event_kind === "reminder_fired") return line(t.reminder(nameOf(value?.logicalRuleId ?? "") ?? nameOf(value?.ruleId ?? "")));
        if (event_kind === "status_decision") {
            const { tone, label } = value?.status ?? {};
            return isTone(tone) && delivery_status === "emitted" ? line(statusWords(tone, label), { tone }) : [];
        }
        const tasks = value?.questRuntimeState?.tasks;
        if (!tasks) return [];
        const completed = tasks.filter(({ progress }) => progress?.completed).map(({ task_id }) => task_id);
        const isNew = done && completed.some((id) => !done!.has(id));
        done = new Set(completed);
        return line(isNew ? t.taskDone : undefined);
    });
    const said = notes.flatMap(({ game_time_ms, data }): Line[] => {
        const text = data.text || data.message;
        return text && data.displayed !== false ? [{ at: game_time_ms / 1000, text: t.quoted(toldWords(text)), by: "coach" }] : [];
    });
    return [...lines, ...said];
};

const repeatedWithin = 15;

/**
 * What happened in a minute, in its order. `earlier` is how the one before ended. What is told twice, such as a tip and
 * its note, stands there once.
 */
export const linesOf = (minute: KnownMinute, earlier: MatchState | undefined, t: typeof zh, nameOf: ReminderNames): Line[] => {
    const all = [...ofMatch(minute, earlier, t), ...ofObjectives(minute), ...ofCoach(minute, t, nameOf)].sort((one, other) => one.at - other.at);
    return all.filter(
        (line, index) => !all.slice(0, index).some(({ text, by, at }) => text === line.text && by === line.by && by !== "match" && line.at - at < repeatedWithin),
    );
};
