import { clickOn, find, never, refused, type Samples } from "../../../gallery/sample";
import { page as matchList } from "../matches/samples";
import { type Card, drawCard } from "./card_drawing";

const champions = [86, 64, 103, 222, 412, 122, 254, 134, 51, 111];
const slots = champions.map((_, index) => `${index < 5 ? "A" : "E"}${(index % 5) + 1}`);
const players = champions.map((championId, index) => ({
    slot: slots[index], championId, participantId: index + 1, team: index < 5 ? "ALLY" : "ENEMY", is_focus_player: index === 2,
}));
const event = (t: number, type: string, actor: number, victim?: number, raw: object = {}) => ({
    id: `tl_${t}`, t, type, actor_slot: slots[actor], victim_slot: victim === undefined ? null : slots[victim], team: actor < 5 ? "ALLY" : "ENEMY", raw,
});
const timeline = [
    event(254, "CHAMPION_KILL", 2, 7), event(430, "ELITE_MONSTER_KILL", 6, undefined, { monsterType: "DRAGON" }),
    event(512, "CHAMPION_KILL", 6, 2), event(845, "BUILDING_KILL", 1, undefined, { buildingType: "TOWER_BUILDING" }),
    event(1208, "CHAMPION_KILL", 7, 2), event(1402, "ELITE_MONSTER_KILL", 1, undefined, { monsterType: "BARON_NASHOR" }),
];
const minutes = Array.from({ length: 31 }, (_, minute) => minute);

// In their lanes, and on the minimap of the recording just before the player's first death
const spots = [[1300, 9900], [6900, 5600], [6800, 6700], [11600, 1300], [11700, 1500], [1500, 11900], [9100, 6900], [7900, 7900], [12900, 1900], [13200, 2500]];
const placesIn = (minute: number) =>
    Object.fromEntries(spots.map(([x = 0, y = 0], i) => [i + 1, { participantId: i + 1, position: minute ? { x, y } : { x: i < 5 ? 554 : 14287, y: i < 5 ? 581 : 14383 } }]));
const icon = (champion: string, team: string, x: number, y: number) => ({ champion, team, xy_valid: true, game_coord: { x, y } });
const looks = [{ game_time_ms: 510_000, detections: [icon("LeeSin", "ally", 7400, 6300), icon("Syndra", "enemy", 8000, 7100), icon("Jinx", "ally", 11500, 1300), icon("Thresh", "ally", 11000, 2600)] }];
const whereabouts = {
    coach_timeline_v1: {
        timeline: {
            frames: minutes.map((minute) => ({
                timestamp: 60_000 * minute, participantFrames: placesIn(minute),
                events: minute === 9 ? [{ type: "CHAMPION_KILL", timestamp: 512_000, killerId: 7, victimId: 3, position: { x: 7700, y: 6500 } }] : [],
            })),
        },
    },
    coordinate_evidence: { user_perspective_minimap: { timeline: looks } },
};
const facts = (more: object = {}) => ({
    success: true, accountKey: "riot:p-1", sceneIndexReady: true, videoReady: true,
    minimapEvents: {
        officialEvents: [512, 1208].map((second) => ({ participantId: 3, timeMs: 1000 * second, kind: "death" })),
        deadSpans: [],
    },
    payload: {
        core: {
            match: { game_id: 1, result: "WIN", duration_s: 1864, focus_player_slot: "A3", lane_opponent: { championId: 134 }, roster: { players } },
            timeline, quality: { warnings: [] },
        },
        postgame_gold_trend: minutes.map((minute) => ({ t: 60 * minute, diff: Math.round(2400 * Math.sin(minute / 5) + 90 * minute) })),
        postgame_win_trend: minutes.map((minute) => ({ t: 60 * minute, p: 0.5 + 0.3 * Math.sin(minute / 5) })),
        postgame_authority: {
            players: players.map(({ participantId: id }) => ({ participant_id: id, scoreboard: { kills: (id * 3) % 9, deaths: (id * 5) % 8, assists: (id * 7) % 15 }, economy: { cs: 150, gold_earned: 9000 + 400 * id }, combat: { damage: { dealt_to_champions: 12000 + 900 * id } } })),
            ...whereabouts,
        },
    },
    ...more,
});
const alone = facts({ sceneIndexReady: false, videoReady: false });
const played = (more: object = {}) => ({ gameDuration: 1800, role: "MID", cs: 212, gold: 12300, damage: 21400, deaths: 4, visionScore: 24, killParticipation: 0.62, ...more });
const inputs = { current: played({ cs: 244, deaths: 2 }), history: Array.from({ length: 18 }, () => played()) };
const debrief = {
    debrief: {
        headline: "Your lane won this match; the river nearly lost it",
        positive_feedback: "Ahead by 22 minions at 14:00, without a death in lane.",
        main_issue: "Both deaths came in the enemy jungle without vision.",
        focus_point: "Before you cross the river, look for their jungler on the map.",
    },
};
const stored = (tier: string, data: unknown) => ({ success: true, cached: true, data: { tier, cachedAt: 1, data: { success: true, data } } });
const none = { success: true, cached: false, data: null };
const replay = (more: object = {}) => ({ state: "watch", canDownload: false, canWatch: true, downloadProgress: 100, reason: null, ...more });
const answers = (more: object = {}) => ({
    postgame_get_payload_by_game_id: facts(), postgame_get_performance_inputs: inputs, postgame_get_cached_review: stored("basic", debrief),
    replay_get_state: replay(), ...more,
});
const told = (event: string, paragraphId: string, gameTime: number | null, text: string) => ({ event, paragraphId, gameTime, text });
const rated = (taskId: string, name: string, grade: string, rawScore: number, status = "recorded") => ({ taskId, name, grade, rawScore, assessment: { status } });
const taught = {
    events: [
        told("delivered", "a", null, "Syndra wins early trades; you win from level six on."),
        told("skipped", "b", 41, "Stay behind your minions until she has used her ball."),
        told("delivered", "c", 190, "At level three, keep your charm for the moment she steps forward."),
    ],
    pauses: [{ startGameTime: 95, endGameTime: 135 }],
    questPhases: {
        early_plan: { overallGrade: "B", tasks: [rated("f", "Keep up in minions", "A", 24), rated("r", "Be there for the first dragon", "C", 6), rated("g", "Roam with your jungler", "D", 0, "unassessed")] },
        post_laning_plan: { overallGrade: "A", tasks: [rated("b", "Play around the Baron", "A", 31)] },
    },
};
const saveLessons = (available: boolean) => ({
    address: "/matches/1/review",
    answers: answers({
        mainline_teaching_get_history: taught,
        mainline_teaching_export_match: {
            success: true, directory: "/home/lena/.local/share/com.tarnivel.app/mainline_teaching_v1/exports/1-1798095185000",
            matchAvailable: available, timelineAvailable: available,
        },
    }),
    after: async () => {
        await clickOn(".section:has(.taught) header button")();
        (await find(".taught")).scrollIntoView({ block: "end" });
    },
});
const noService = { error: "postgame_review_all_endpoints_failed", attempts: [] };
const press = async () => {
    const { find } = await import("../../../gallery/sample");
    (await find<HTMLElement>(".review-buttons .button")).click();
};

const card = (more: Partial<Card>) => () => (
    <canvas
        ref={(canvas) => {
            if (canvas) drawCard(canvas, { champion: "Nunu & Willump", score: "12 / 10 / 17", length: "41:07", headline: "", result: { text: "Defeat", win: false }, ...more });
        }}
    />
);
const scene = (id: number, time: number, tag: string, more: object = {}) => ({
    scene_id: `s${id}`, tag_code: tag, game_time: time, start: time - 12, end: time + 12, ...more,
});
const scenes = {
    recommended_scene_ids: ["s1", "s3"],
    scenes: [
        scene(1, 254, "kill", { filter_buckets: ["highlight"] }), scene(2, 430, "dragon", { anchor: { taken: "DRAGON", team: "ALLY", part: "actor" } }), scene(3, 512, "death"),
        scene(5, 1267, "teamfight"), scene(4, 1402, "baron", { anchor: { taken: "BARON_NASHOR", team: "ENEMY" } }),
    ],
};
const recorded = {
    ...scenes,
    scenes: scenes.scenes.map((each) => ({ ...each, video_url: "/none.mp4", video_purpose: "user_playback_only", video_seek_time: each.start })),
};
const around = { available: true, options: { compact: [3, 2], fullFight: [6, 3], padPresets: { compact: [5, 3], standard: [10, 5], wide: [15, 8] } } };
const playable = (more: object = {}) => ({
    address: "/matches/1/scenes",
    answers: answers({
        postgame_get_local_playback: { accountKey: "riot:p-1", postgameSceneManifest: recorded }, postgame_highlight_montage_capabilities: around, ...more,
    }),
});
const clip = { clipId: "clip_1", sceneId: "s3", status: "completed", fileUrl: "/none.webm", protected: false };
const replayed = (more: object = {}, scene: object = {}) => ({
    address: "/matches/1/scenes?at=512",
    answers: answers({
        postgame_get_local_playback: null,
        postgame_get_payload_by_game_id: {
            ...alone, postgameSceneManifest: { ...scenes, scenes: scenes.scenes.map((each) => (each.scene_id === "s3" ? { ...each, ...scene } : each)) },
        },
        ...more,
    }),
});
const filming = (status: string, progress: number, more: object = {}) => ({
    ...replayed({
        replay_api_get_capabilities: { reason: "replay_api_not_running" },
        replay_clip_create: { jobId: status },
        replay_clip_get_job: { jobId: status, status, progress, cancellable: true, errorCode: null, clip: null, ...more },
    }),
    after: clickOn(".job .main"),
});
const reminders = { library: { revision: 1, appliedDeckIds: [], decks: [], looseRules: [] }, session: { sessionId: "s" }, temporaryRules: [] };
const inTime = { available: true, unavailableReason: null, gameTimes: [498], leadAlertSec: 498, leadSec: 14, anchorWindowCovered: true };
const remind = async () => {
    const { find } = await import("../../../gallery/sample");
    await clickOn(".scene-reminder .button")();
    const words = await find<HTMLTextAreaElement>(".reminder-words textarea");
    words.value = "Look for their jungler first.";
    words.dispatchEvent(new InputEvent("input", { bubbles: true }));
    await find(".in-time .button:not([disabled])");
    await clickOn(".in-time .button")();
    await find(".in-time p");
};
const makeVideo = clickOn(".highlights .main");
const notes = { evidence: [{ game_time_ms: 505_000, data: { message: "Their jungler is near the river. Stay behind the wave." } }] };

export default {
    "a reminder made from a scene": {
        ...playable({
            auth_read_session: { user: "lena" },
            coach_voice_control: ({ payload: { op, action } }: { payload: { op: string; action: string } }) =>
                op !== "reminder_library" ? [] : action === "snapshot" ? reminders : inTime,
        }),
        address: "/matches/1/scenes?at=512",
        after: remind,
    },
    review: { address: "/matches/1/review", everyScale: true, answers: answers() },
    "review of a match with lessons and tasks": saveLessons(true),
    "lessons saved without the match's details": saveLessons(false),
    "review, whole match": {
        address: "/matches/1/review",
        answers: answers({ postgame_get_cached_review: stored("deep", { rawText: "The first ten minutes\nYou held the wave at your tower.\n\nThe middle of the match\nEach roam cost you a wave." }) }),
    },
    "review, its card copied": { address: "/matches/1/review", answers: answers({ share_card_copy_png: { success: true } }), after: clickOn(".share-card + .review-buttons .button") },
    "card with a long headline": {
        show: card({ headline: "You won your lane by twenty minions and two kills, but each of the three fights at the dragon began while you were still on the other side of the map, and the last one lost the match." }),
    },
    "card in Chinese": {
        show: card({ champion: "奥瑞利安·索尔", result: { text: "胜利", win: true }, headline: "前十四分钟领先二十二刀，没有阵亡；两次阵亡都在对方野区，没有视野，差一点因此输掉整局比赛，下一局过河之前先看小地图，确认对方打野在哪里。" }),
    },
    "card without a review": { show: card({}) },
    "no review yet, nothing recorded": {
        address: "/matches/1/review",
        answers: answers({ postgame_get_cached_review: none, postgame_get_payload_by_game_id: alone, postgame_get_performance_inputs: null }),
    },
    "without a timeline": {
        address: "/matches/1/review",
        answers: answers({
            postgame_get_cached_review: none, reviews_offered: { offered: false }, postgame_get_performance_inputs: null,
            postgame_get_payload_by_game_id: {
                ...alone, minimapEvents: undefined,
                payload: {
                    ...alone.payload, postgame_gold_trend: [], postgame_win_trend: [],
                    core: {
                        ...alone.payload.core, timeline: [], quality: { warnings: ["timeline_unavailable"] },
                        match: { ...alone.payload.core.match, lane_opponent: { slot: "E2", championId: 254 } },
                    },
                },
            },
        }),
    },
    "being reviewed": { address: "/matches/1/review", answers: answers({ postgame_get_cached_review: none, postgame_analyze: never }), after: press },
    "without a service": { address: "/matches/1/review", answers: answers({ postgame_get_cached_review: none, postgame_analyze: noService }), after: press },
    "while it isn't known who reviews": { address: "/matches/1/review", answers: answers({ postgame_get_cached_review: none, reviews_offered: never }) },
    "where nobody reviews": { address: "/matches/1/review", answers: answers({ postgame_get_cached_review: none, reviews_offered: { offered: false } }) },
    "match not known": {
        address: "/matches/1/review",
        answers: answers({ postgame_get_payload_by_game_id: { success: false, error: "match detail source unavailable", error_code: "MATCH_DETAIL_UNAVAILABLE" } }),
    },
    scenes: {
        address: "/matches/1/scenes?at=512",
        everyScale: true,
        after: async () => (await find(".rift")).scrollIntoView({ block: "end" }),
        answers: answers({
            postgame_get_local_playback: { accountKey: "riot:p-1", postgameSceneManifest: scenes }, postgame_query_evidence: notes,
        }),
    },
    "scenes of a match that wasn't recorded": {
        address: "/matches/1/scenes",
        answers: answers({ postgame_get_local_playback: null, postgame_get_payload_by_game_id: { ...alone, postgameSceneManifest: scenes } }),
    },
    "scene to be filmed": replayed(),
    "scene to be filmed, with a setting to change": {
        ...replayed({ replay_api_get_capabilities: { reason: "replay_api_disabled" } }), after: clickOn(".job .main"),
    },
    "scene being filmed": filming("recording_video", 0.48),
    "scene that couldn't be filmed": filming("failed", 1, { errorCode: "replay_recording_incomplete" }),
    "scene that was filmed": filming("completed", 1, { clip }),
    "scene whose film is gone": replayed({ replay_clip_verify: refused("replay_clip_asset_missing") }, { video_url: clip.fileUrl, clips: [clip] }),
    "scene that was filmed and kept": replayed(
        { replay_get_state: replay({ state: "downloading", canWatch: false, downloadProgress: 40 }), replay_clip_verify: {} },
        { video_url: clip.fileUrl, clips: [{ ...clip, protected: true }] },
    ),
    "replay of an older version": replayed({ replay_get_state: replay({ state: "incompatible", canWatch: false }) }),
    "replay during a match": replayed({ replay_get_state: replay({ canWatch: false, reason: "game_in_progress" }) }),
    "replay without a client": replayed({ replay_get_state: refused("lcu_unavailable") }),
    highlights: playable(),
    "highlights, being made": {
        ...playable({
            postgame_export_highlight_montage: never,
        }),
        after: makeVideo,
    },
    "highlights, made": { ...playable({ postgame_export_highlight_montage: { filename: "Tarnivel-1-2026-12-24-06-00-47.mp4" } }), after: makeVideo },
    "highlights, failed": { ...playable({ postgame_export_highlight_montage: refused("montage_clip_clock_unavailable") }), after: makeVideo },
    "highlights without ffmpeg": playable({ postgame_highlight_montage_capabilities: { available: false, reason: "montage_ffmpeg_unavailable" } }),
    "home after a match": {
        address: "/",
        answers: { ...answers(), player_inspector_get_local_matches: matchList(), overlay_get_runtime_snapshot: { rawPhase: "EndOfGame" } },
    },
} satisfies Samples;
