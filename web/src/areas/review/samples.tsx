import { never, type Samples } from "../../../gallery/sample";
import { page as matchList } from "../matches/samples";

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
const facts = (more: object = {}) => ({
    success: true, accountKey: "riot:p-1", sceneIndexReady: true, videoReady: true,
    payload: {
        core: {
            match: { game_id: 1, result: "WIN", duration_s: 1864, focus_player_slot: "A3", lane_opponent: { championId: 134 }, roster: { players } },
            timeline, quality: { warnings: [] },
        },
        postgame_gold_trend: minutes.map((minute) => ({ t: 60 * minute, diff: Math.round(2400 * Math.sin(minute / 5) + 90 * minute) })),
        postgame_win_trend: minutes.map((minute) => ({ t: 60 * minute, p: 0.5 + 0.3 * Math.sin(minute / 5) })),
        postgame_authority: { players: players.map(({ participantId: id }) => ({ participant_id: id, scoreboard: { kills: (id * 3) % 9, deaths: (id * 5) % 8, assists: (id * 7) % 15 }, economy: { cs: 150 } })) },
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
const answers = (more: object = {}) => ({
    postgame_get_payload_by_game_id: facts(), postgame_get_performance_inputs: inputs, postgame_get_cached_review: stored("basic", debrief), ...more,
});
const noService = { error: "postgame_review_all_endpoints_failed", attempts: [] };
const press = async () => {
    const { find } = await import("../../../gallery/sample");
    (await find<HTMLElement>(".review-buttons .button")).click();
};

const scene = (id: number, time: number, tag: string, more: object = {}) => ({
    scene_id: `s${id}`, tag_code: tag, game_time: time, start: time - 12, end: time + 12, ...more,
});
const scenes = {
    recommended_scene_ids: ["s1", "s3"],
    scenes: [scene(1, 254, "kill"), scene(2, 430, "dragon"), scene(3, 512, "repeat_death"), scene(4, 1402, "baron")],
};
const notes = { evidence: [{ game_time_ms: 505_000, data: { message: "Their jungler is near the river. Stay behind the wave." } }] };

export default {
    review: { address: "/matches/1/review", everyScale: true, answers: answers() },
    "review, whole match": {
        address: "/matches/1/review",
        answers: answers({ postgame_get_cached_review: stored("deep", { rawText: "The first ten minutes\nYou held the wave at your tower.\n\nThe middle of the match\nEach roam cost you a wave." }) }),
    },
    "no review yet, nothing recorded": {
        address: "/matches/1/review",
        answers: answers({ postgame_get_cached_review: none, postgame_get_payload_by_game_id: alone, postgame_get_performance_inputs: null }),
    },
    "being reviewed": { address: "/matches/1/review", answers: answers({ postgame_get_cached_review: none, postgame_analyze: never }), after: press },
    "without a service": { address: "/matches/1/review", answers: answers({ postgame_get_cached_review: none, postgame_analyze: noService }), after: press },
    "match not known": {
        address: "/matches/1/review",
        answers: answers({ postgame_get_payload_by_game_id: { success: false, error: "match detail source unavailable", error_code: "MATCH_DETAIL_UNAVAILABLE" } }),
    },
    scenes: {
        address: "/matches/1/scenes?at=512",
        answers: answers({
            postgame_get_local_playback: { accountKey: "riot:p-1", postgameSceneManifest: scenes }, postgame_query_evidence: notes,
        }),
    },
    "scenes of a match that wasn't recorded": {
        address: "/matches/1/scenes",
        answers: answers({ postgame_get_local_playback: null, postgame_get_payload_by_game_id: { ...alone, postgameSceneManifest: scenes } }),
    },
    "home after a match": {
        address: "/",
        answers: { ...answers(), player_inspector_get_local_matches: matchList(), overlay_get_runtime_snapshot: { rawPhase: "EndOfGame" } },
    },
} satisfies Samples;
