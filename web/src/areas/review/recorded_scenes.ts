import { sceneWords, type SceneTold } from "../../shared/scene_words";
import { toldWords } from "../../shared/status_words";
import { sources, useSource } from "../../shared/source";
import { matchFacts } from "./facts";

/** A scene that was filmed from the match's replay */
export interface Clip {
    clipId: string;
    sceneId: string;
    status: string;
    startTimeSec: number;
    fileUrl?: string | null;
    protected: boolean;
}

export interface Scene {
    scene_id: string;
    tag_code?: string;
    anchor?: Pick<SceneTold, "taken" | "team" | "part"> & { actor_slot?: string | null; victim_slot?: string | null };
    filter_buckets?: string[];
    priority?: number;
    sub_metric?: SceneTold["swing"];
    game_time?: number | null;
    start: number;
    end: number;
    video_url?: string | null;
    video_seek_time?: number | null;
    video_purpose?: string | null;
    asset_state?: string;
    clips?: Clip[];
}

export interface Manifest {
    recommended_scene_ids: string[];
    scenes: Scene[];
}

/** The recorded scenes of a match; null when it wasn't recorded, or nobody is signed in. */
export const playback = sources<string, { accountKey: string; postgameSceneManifest: Manifest } | null>((id) => ({
    ask: "postgame_get_local_playback",
    args: { gameId: Number(id) },
}));

/** The newest that can be played, unless the scene was recorded while the match was played. */
export const clipOf = ({ clips = [], video_url: url }: Scene) => clips.findLast(({ fileUrl }) => fileUrl && fileUrl === url);

/** What a scene of the match is about, with the names that the match's facts have. */
export const useSceneWords = (id: string) => {
    const { value } = useSource(matchFacts(id));
    const match = value?.payload.core.match;
    const championIn = (of: string | null | undefined) => match?.roster.players.find(({ slot }) => slot === of)?.championId;
    return ({ tag_code: tag, anchor, sub_metric: swing }: Scene) => {
        const other = anchor?.actor_slot === match?.focus_player_slot ? anchor?.victim_slot : anchor?.actor_slot;
        return sceneWords({ ...anchor, tag, swing, championId: championIn(other) });
    };
};

export const timeOf = ({ game_time: time, start }: Scene) => time ?? start;

/** The scene that shows a second of the match, else the closest one. */
export const sceneAt = (scenes: readonly Scene[], second: number) =>
    scenes.reduce<Scene | undefined>(
        (best, scene) => (!best || Math.abs(timeOf(scene) - second) < Math.abs(timeOf(best) - second) ? scene : best),
        undefined,
    );

interface Notes {
    evidence?: { game_time_ms: number; data?: Partial<Record<string, unknown>> }[];
}
export interface Asked {
    gameId: number;
    accountKey: string;
    start: number;
    end: number;
}

const asked = sources<string, Notes>((key) => {
    const { gameId, accountKey, start, end } = JSON.parse(key) as Asked;
    const query = { query_id: "scene", kind: "coach_notes", start_ms: 1000 * Math.floor(start), end_ms: 1000 * Math.ceil(end) };
    return { ask: "postgame_query_evidence", args: { request: { gameId, accountKey, query } } };
});

/** What the coach said around a scene. */
export const coachNotes = (about: Asked) => asked(JSON.stringify(about));

export const sentencesIn = ({ evidence = [] }: Notes) =>
    evidence.flatMap(({ game_time_ms: time, data = {} }) => {
        if (data.displayed === false) return []; // he thought so, and kept it to himself
        const text = [data.message, data.text, data.advice, data.summary].find((each) => typeof each === "string" && each);
        return text ? [{ time: time / 1000, text: toldWords(text as string) }] : [];
    });
