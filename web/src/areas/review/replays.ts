import { call, type Failure, wasCancelled } from "../../shared/call";
import { sources } from "../../shared/source";
import { matchFacts } from "./facts";
import { jobs } from "./jobs";
import type { Clip } from "./recorded_scenes";

export interface Replay {
    state: string;
    canDownload: boolean;
    canWatch: boolean;
    downloadProgress: number | null;
    reason: "replays_disabled" | "client_patching" | "game_in_progress" | null;
}

// The client may need a moment until it says that it downloads.
const asked = new Set<string>();
const isDownloading = (id: string, { state, canWatch, reason }: Replay) =>
    !canWatch && !reason && (["checking", "downloading"].includes(state) || (asked.has(id) && state === "download"));

/** The replay of a whole match, in the League client */
export const replay = sources<string, Replay & { isDownloading: boolean }>((id) => ({
    ask: async () => {
        const now = await call<Replay>("replay_get_state", { gameId: Number(id) });
        return { ...now, isDownloading: isDownloading(id, now) };
    },
    event: "tarn:gameflow-phase", // during a match there are no replays, and without a client neither
    every: 1000,
    running: (now) => now.isDownloading,
}));

export const downloadReplay = async (id: string) => {
    asked.add(id);
    await call("replay_download", { gameId: Number(id) }).catch((failure) => {
        asked.delete(id);
        throw failure;
    });
    await replay(id).again();
};

type Ending = "completed" | "failed" | "cancelled";
export interface ClipJob {
    jobId: string;
    status: Ending | "preparing_replay" | "waiting_for_api" | "seeking" | "recording_video" | "finalizing" | "cancelling";
    progress: number;
    cancellable: boolean;
    errorCode: string | null;
    clip: Clip | null;
}
const hasEnded = ({ status }: ClipJob) => ["completed", "failed", "cancelled"].includes(status);

export const clipJob = sources<string, ClipJob>((jobId) => ({
    ask: "replay_clip_get_job",
    args: { jobId },
    every: 1000,
    running: (job) => !hasEnded(job),
}));

/** What the player has asked for, by match and scene */
const { tell, use } = jobs<{ job?: string; failure?: Failure; lost?: string }>();
const keyOf = (id: string, scene: string) => `${id} ${scene}`;
export const useFilming = (id: string, scene: string) => use(keyOf(id, scene));

interface Capabilities {
    reason: string | null;
    config: { restartRequired: boolean };
    lcu: { isPlayingReplay: boolean };
}

/** Films a scene, unless the player doesn't want the game's setting changed for it. */
export const filmScene = async (id: string, scene: string, mayChangeSetting: () => Promise<boolean>) => {
    const key = keyOf(id, scene);
    const payload = { gameId: Number(id), sceneId: scene };
    const create = () => call<ClipJob>("replay_clip_create", { payload });
    try {
        const { reason } = await call<Capabilities>("replay_api_get_capabilities");
        if (reason === "replay_api_disabled") {
            if (!(await mayChangeSetting())) return;
            const { capabilities } = await call<{ capabilities: Capabilities }>("replay_api_enable", { payload: { confirmed: true } });
            // Only a game that is open doesn't know it yet.
            if (capabilities.config.restartRequired && capabilities.lcu.isPlayingReplay) throw { code: "replay_open_without_api" };
        }
        const { jobId } = await create().catch(async (failure: Failure) => {
            if (failure.code !== "replay_scene_manifest_unavailable") throw failure;
            await matchFacts(id).again(); // which makes the program look for the match's scenes
            return create();
        });
        tell(key, { job: jobId });
    } catch (failure) {
        tell(key, { failure: failure as Failure });
    }
};

export const stopFilming = (job: string) => call("replay_clip_cancel", { jobId: job }).then(() => clipJob(job).again());

const named = (id: string, { sceneId, clipId }: Clip) => ({ gameId: Number(id), sceneId, clipId });

export const keepClip = (id: string, clip: Clip) =>
    call<{ clip: Clip }>("replay_clip_set_retention", { payload: { ...named(id, clip), retentionState: "user_kept" } });

/** False when the player has chosen no file. */
export const saveClip = (id: string, clip: Clip) =>
    call("replay_clip_export", { payload: named(id, clip) }).then(
        () => true,
        (failure: Failure) => {
            if (wasCancelled(failure)) return false;
            throw failure;
        },
    );

const lost = ["replay_clip_expired", "replay_clip_asset_missing", "replay_clip_integrity_mismatch", "replay_clip_export_integrity_mismatch"];

/** For one that can't be played: if that is because of its file, the player can film the scene again. */
export const examineClip = (id: string, clip: Clip) =>
    call("replay_clip_verify", { payload: named(id, clip) }).catch((failure: Failure) => {
        if (!lost.includes(failure.code)) throw failure;
        tell(keyOf(id, clip.sceneId), { failure, lost: clip.clipId });
    });
