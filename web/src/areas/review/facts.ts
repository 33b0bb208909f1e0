import { championName } from "../../shared/champions";
import type { MapPoint } from "../../shared/rift";
import { sources } from "../../shared/source";
import type { Inputs } from "./performance";

export interface Point {
    t: number;
    diff?: number;
    p?: number;
}

/** A moment of the official timeline; slots such as "A3" name players. */
export interface KeyEvent {
    id: string;
    t: number;
    type: string;
    actor_slot?: string | null;
    victim_slot?: string | null;
    assist_slots?: string[];
    team?: "ALLY" | "ENEMY" | null;
    raw?: { monsterType?: string | null; buildingType?: string | null };
}

export interface RosterPlayer {
    slot: string;
    championId: number;
    champion?: string | null;
    name?: string;
    role?: string | null;
    is_focus_player?: boolean;
    team: "ALLY" | "ENEMY";
    participantId: number;
}

export interface Payload {
    core: {
        match: {
            game_id: number;
            game_creation?: number | null; // ms since 1970
            result: "WIN" | "LOSS" | "UNCLEAR";
            duration_s: number;
            map_id?: number | null;
            focus_player_slot: string;
            lane_opponent?: { slot?: string | null; championId?: number | null; champion?: string | null };
            roster: { players: RosterPlayer[] };
        };
        timeline: KeyEvent[];
        quality: { warnings: string[]; settlement_only?: boolean };
    };
    postgame_gold_trend?: Point[];
    postgame_win_trend?: Point[];
    postgame_authority: {
        players: PlayerNumbers[];
        coach_timeline_v1?: { timeline?: { frames: Minute[] } };
        coordinate_evidence?: { user_perspective_minimap?: { timeline?: MinimapLook[] } };
    };
}

/** What happened in a minute of the match, and where everybody was at its end. Times are in milliseconds. */
export interface Minute {
    timestamp: number;
    participantFrames: Partial<Record<string, { participantId: number; position?: MapPoint }>>;
    events: { type: string; timestamp: number; victimId?: number; killerId?: number; participantId?: number; level?: number; position?: MapPoint }[];
}

/** Whom the recording saw on the game's own minimap. */
export interface MinimapLook {
    game_time_ms: number | null;
    detections: {
        champion?: string;
        team?: string;
        identityAmbiguous?: boolean;
        appearanceOnly?: boolean;
        xy_valid?: boolean | null;
        game_coord?: MapPoint;
    }[];
}

export interface PlayerNumbers {
    participant_id: number;
    scoreboard: { kills: number; deaths: number; assists: number };
    economy: { cs: number; gold_earned?: number };
    combat?: { damage: { dealt_to_champions: number } };
}

/** Who died when, in milliseconds of the match */
export interface LifeEvents {
    officialEvents: { participantId: number; timeMs: number; kind: "death" | "teleport" }[];
    deadSpans: { participantId: number; startMs: number; endMs: number }[];
    transitions?: { participantId: number; timeMs: number; kind: "death" | "respawn" }[];
}

const officialAfterMs = 600_000;

/** Whether the official record is still on its way: it takes some minutes after a match. */
const isComing = ({ settlementOnly, payload }: Facts) => {
    const { match, quality } = payload.core;
    const ended = (match.game_creation ?? 0) + 1000 * match.duration_s;
    return settlementOnly || (quality.warnings.includes("timeline_unavailable") && Date.now() < ended + officialAfterMs);
};

/** What the program knows of a finished match, with or without a service. */
export interface Facts {
    success: boolean;
    accountKey: string;
    payload: Payload;
    settlementOnly?: boolean;
    sceneIndexReady?: boolean;
    videoReady?: boolean;
    /** The recordings of the match, with or without a video. */
    segments?: unknown[];
    postgameSceneManifest?: unknown;
    minimapEvents?: LifeEvents;
}

export const matchFacts = sources<string, Facts>((id) => ({
    ask: "postgame_get_payload_by_game_id",
    args: { payload: { gameId: Number(id) } },
    every: 20_000,
    running: isComing,
}));

/** The match as the list has it, and earlier ones to compare it with. */
export const performanceInputs = sources<string, Inputs | null>((id) => ({
    ask: "postgame_get_performance_inputs",
    args: { gameId: Number(id) },
}));

/** Why there are no facts: the code that the program gives it. */
export const codeOf = (answer: unknown, otherwise: string) => {
    const { error_code: code } = (answer ?? {}) as { error_code?: unknown };
    return typeof code === "string" ? code : otherwise;
};

const summonersRift = 11;
/** Elsewhere nobody has a role. */
export const hasLanes = ({ core }: Payload) => (core.match.map_id ?? summonersRift) === summonersRift;

export const playersOf = ({ core }: Payload) => core.match.roster.players;
export const selfOf = (payload: Payload) => playersOf(payload).find(({ is_focus_player: isSelf }) => isSelf);
export const championOf = ({ championId, champion }: Pick<RosterPlayer, "championId" | "champion">) => championName(championId, champion);

/** Whom the player met in his lane; a likely one, as long as it is one. */
const opponentOf = (payload: Payload) => {
    const players = playersOf(payload), own = selfOf(payload);
    const told = players.find(({ slot }) => slot === payload.core.match.lane_opponent?.slot);
    const likely = players.filter(({ team, role }) => own?.role && role === own.role && team !== own.team);
    return told ?? (likely.length === 1 ? likely[0] : undefined);
};

/** The player, and whom he met. */
export const bothInLane = (payload: Payload) => {
    const numbers = new Map(payload.postgame_authority.players.map((player) => [player.participant_id, player]));
    return [selfOf(payload), opponentOf(payload)].flatMap((player) => {
        const known = player && numbers.get(player.participantId);
        return known ? [{ player, ...known }] : [];
    });
};

/** By how much the player's team was ahead, by seconds */
export const goldOf = ({ postgame_gold_trend: trend = [] }: Payload) => trend.map(({ t: time, diff = 0 }) => [time, diff] as const);

/** The seconds at which a player died: as the official timeline has them, else as they were recorded. */
export const deathsOf = ({ payload, minimapEvents }: Facts, id = selfOf(payload)?.participantId) => {
    const { officialEvents = [], deadSpans = [] } = minimapEvents ?? {};
    const isOwn = ({ participantId }: { participantId: number }) => participantId === id;
    const official = officialEvents.filter(({ kind }) => kind === "death");
    const times = official.length ? official.filter(isOwn).map(({ timeMs }) => timeMs) : deadSpans.filter(isOwn).map(({ startMs }) => startMs);
    return times.map((time) => time / 1000);
};

const objectives = ["ELITE_MONSTER_KILL", "BUILDING_KILL"];
const mostMoments = 16;

/** What the player did and suffered, and what both teams took. Of a long match, only the former and the great monsters. */
export const momentsOf = ({ core }: Payload) => {
    const self = core.match.focus_player_slot;
    const isOwn = ({ actor_slot: actor, victim_slot: victim }: KeyEvent) => actor === self || victim === self;
    const all = core.timeline.filter((event) => isOwn(event) || objectives.includes(event.type));
    return all.length <= mostMoments ? all : all.filter((event) => isOwn(event) || event.type === "ELITE_MONSTER_KILL");
};
