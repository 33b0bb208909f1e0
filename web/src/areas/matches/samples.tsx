import { clickOn, find, never, refused, type Samples } from "../../../gallery/sample";
import { recordedMatch } from "./minute_samples";

const hour = 3_600_000;
// Noon, so that the days of the samples don't depend on the hour.
const noon = new Date().setHours(12, 40, 0, 0);

const match = (gameId: number, hoursAgo: number, championId: number, opponentChampionId: number | null, kda: string, rest: object = {}) => {
    const [kills, deaths, assists] = kda.split("/").map(Number);
    return {
        gameId, championId, opponentChampionId, kills, deaths, assists,
        gameCreation: noon - hoursAgo * hour, gameDuration: 1700 + ((gameId * 137) % 600), queueId: 420,
        championName: "", win: deaths! < 5, role: "MID", matchImpact: { score: 40 + ((gameId * 7) % 50), teamRank: 1 + (gameId % 5), badge: null }, ...rest,
    };
};
const matches = [
    match(1, 1, 103, 134, "8/2/11"),
    match(2, 2, 61, 238, "3/6/7"),
    match(3, 3, 103, 112, "6/3/14"),
    match(4, 25, 711, 157, "11/4/6", { matchImpact: { score: 91, teamRank: 1, badge: "MVP" } }),
    match(5, 26, 99, 103, "2/7/9", { matchImpact: null }),
    match(6, 27, 103, null, "5/5/8", { role: "" }),
    match(7, 28, 61, 99, "0/1/0", { gameDuration: 190, matchImpact: null }),
    match(8, 50, 711, 134, "9/3/5"),
    match(9, 51, 136, 950, "4/8/6", { role: "SUPPORT", matchImpact: { score: 74, teamRank: 1, badge: "SVP" } }),
    match(10, 240, 0, null, "0/0/0", { matchImpact: null }),
];
const queues = [
    { queueType: "RANKED_SOLO_5x5", tier: "PLATINUM", division: "II", leaguePoints: 64, wins: 83, losses: 79 },
    { queueType: "RANKED_FLEX_SR", tier: "GOLD", division: "I", leaguePoints: 12, wins: 21, losses: 18 },
];
const partner = (name: string, games: number, wins: number) => ({ id: name, name, profileIconId: 1, games, wins });
export const page = (more: object = {}) => ({
    matches, page: 1, totalPages: 1, puuid: "p-1", syncStatus: "cache",
    duoPartners: [partner("晚风", 14, 9), partner("Okapi", 8, 4), partner("队友", 5, 3)],
    ...more,
});
const open = {
    runtime_get_lcu_diagnostic: { status: "ready", currentSummoner: { gameName: "Lindenwald", tagLine: "2207" } },
    player_profile_get_ranked_stats: { success: true, data: { queues } },
};
const offline = { syncStatus: "offline-cache", offlineAccount: { gameName: "Lindenwald", profileIconId: 29, summonerLevel: 214, rank: { queues } } };
const nothing = { matches: [], totalPages: 0, duoPartners: [] };
const empty = (syncStatus: string) => ({ address: "/matches", answers: { player_inspector_get_local_matches: page({ ...nothing, syncStatus }) } });
let timesAsked = 0;

// A picture that can be loaded here.
const colour = ({ payload: { id } }: { payload: { id: number } }) => ({
    success: true,
    localUrl: `data:image/svg+xml,<svg xmlns="http://www.w3.org/2000/svg"><rect width="99" height="99" fill="hsl(${(id * 37) % 360},40%25,45%25)"/></svg>`,
});
const bought = [3071, 3047, 6333, 3053, 1037, 0, 3340, 6655, 3020, 3157, 4645, 3089, 3363];

const champions = [86, 64, 103, 222, 412, 122, 254, 134, 51, 111];
const roles = ["TOP", "JUNGLE", "MID", "ADC", "SUPPORT"];
const names = ["晚风", "Okapi", "Lindenwald", "河道蟹", "", "Tuesday", "山茶", "NoWard", "Paperboat", "一个名字很长很长很长的玩家"];
const ids = champions.map((_, index) => index + 1);
const place = (participantId: number) => ({ participantId, role: roles[(participantId - 1) % 5] });
export const detail = (more: object = {}) => ({
    success: true,
    game: {
        gameId: 1, queueId: 420, gameCreation: noon - hour, gameDuration: 1864,
        participants: ids.map((id) => ({
            participantId: id, teamId: id <= 5 ? 100 : 200, championId: champions[id - 1],
            stats: {
                win: id <= 5, kills: (id * 3) % 9, deaths: (id * 5) % 8, assists: (id * 7) % 15,
                totalDamageDealtToChampions: 9000 + id * 1730, goldEarned: 8000 + id * 640,
                perk0: [8010, 8112, 8229, 8005, 8465][id % 5], perkSubStyle: [8400, 8200, 8300][id % 3],
                ...Object.fromEntries(bought.slice(id % 7, (id % 7) + 7).map((item, place) => [`item${place}`, item])),
                totalMinionsKilled: 40 + id * 17, neutralMinionsKilled: id % 4, visionScore: 12 + id * 3,
            },
        })),
        participantIdentities: ids.map((id) => ({ participantId: id, player: { gameName: names[id - 1] } })),
    },
    matchContext: {
        focus: { participantId: 3 },
        teams: { ally: ids.slice(0, 5).map(place), enemy: ids.slice(5).map(place) },
    },
    matchImpactScorecard: { participants: ids.slice(1).map((id) => ({ participantId: id, score: 40 + ((id * 13) % 50) })) },
    warning: null,
    ...more,
});
const loaded = (answer: unknown) => ({ address: "/matches/1/players", answers: { ...open, player_inspector_load_game: answer } });

const slots = (side: string) => [0, 1, 2, 3, 4].map((index) => `${side}-${index}`);
const seen = (id: number, more: object = {}) => ({
    championId: champions[id - 1], assignedPosition: roles[(id - 1) % 5], isSelf: id === 3, status: "loaded",
    identity: { gameName: names[id - 1] || "Wren" },
    ranked: id % 4 ? [{ ...queues[0], division: ["I", "II", "III"][id % 3] }] : [],
    seasonChampion: [{ games: 24, wins: 13, kda: 3.14 }, { games: 0, wins: 0, kda: null }, null][id % 3],
    recentGames: Array.from({ length: 4 + ((id * 3) % 8) }, (_, game) => ({
        gameId: 100 * id + game, queueId: game % 3 ? 420 : 440, championId: champions[(id + game) % 10],
        win: (id * 7 + game * 5) % 9 < 5, kills: game, deaths: 3, assists: 6, matchImpact: { score: 30 + 7 * game, teamRank: 1 + (game % 5), badge: null },
    })),
    ...more,
});
const hidden = { status: "hidden", identity: undefined, ranked: undefined, recentGames: undefined };
const players = (more: (id: number) => object = () => ({})) => ({
    teams: { ally: slots("ally"), enemy: slots("enemy") },
    players: Object.fromEntries([...slots("ally"), ...slots("enemy")].map((slot, index) => [slot, { slot, ...seen(index + 1, more(index + 1)) }])),
});
const draft = {
    ...open,
    overlay_get_runtime_snapshot: { rawPhase: "ChampSelect" },
    player_inspector_set_active: players((id) => (id > 5 ? { ...hidden, championId: id > 8 ? 0 : champions[id - 1] } : id === 2 ? { ...hidden, status: "visible" } : {})),
    client_live_get_snapshot: { authRequired: false, bp: { analysis: { bp: { role: "MID" } } }, bpSelection: { championId: 103, championKey: "Ahri", championName: "", role: "mid", enemyKey: "" } },
    ranked_get_build_by_hero: {
        success: true,
        entry: {
            builds: [{
                recommended_setup: {
                    runes: { import_client_data: { selectedPerkIds: [8112, 8139], subStyleId: 8200 } },
                    summoner_spells: {}, starter_items: { ids: [1056, 2003] },
                },
                recommended_build: { boots: { ids: [3020] }, core_build: { ids: [6655, 3100, 3157] }, last_item_build: { ids: [3089] } },
            }],
        },
    },
};
const set = { success: true };
const applied = (answer: unknown) => ({ address: "/", answers: { ...draft, lcu_apply_bp_recommendation_config: answer }, after: clickOn(".build .button") });

const marked = [
    { ...matches[0]!, recordingAvailable: true, telemetryOnly: false },
    { ...matches[2]!, recordingAvailable: false, telemetryOnly: true },
    { ...matches[3]!, recordingAvailable: false, telemetryOnly: false, videoUnavailableReason: "insufficient_disk_space" },
    { ...matches[8]!, recordingAvailable: true, telemetryOnly: false },
];
const reminders = { library: { decks: [], looseRules: [{ id: "ward-river", text: "Ward the river before the dragon" }] }, session: { entries: [] } };
const recorded = {
    ...open,
    coach_voice_control: ({ payload: { op } }: { payload: { op: string } }) => op === "reminder_library" ? reminders : op === "reminder_moments" ? null : [],
    player_inspector_get_local_matches: page(),
    postgame_get_recorded_matches: { matches: marked },
    client_live_get_history: {
        matches: [{ id: "77", startedAt: noon - hour / 2 }, ...marked.map(({ gameId, gameCreation }) => ({ id: String(gameId), startedAt: gameCreation })), { id: "78", startedAt: null }],
        limited: true,
    },
};
const history = (answer: unknown) => ({ address: "/matches/recorded", answers: { ...recorded, client_live_get_history: answer } });

export default {
    "home, client closed": { address: "/", answers: { player_inspector_get_local_matches: page(offline) } },
    "home, lobby": {
        address: "/",
        answers: { ...open, player_inspector_get_local_matches: page(), overlay_get_runtime_snapshot: { rawPhase: "Lobby" } },
    },
    "list, client open": { address: "/matches", everyScale: true, answers: { ...open, player_inspector_get_local_matches: page() } },
    "list with recorded matches": { address: "/matches", answers: recorded },
    "recorded matches": { address: "/matches/recorded", answers: recorded, everyScale: true },
    "no recorded matches": history({ matches: [], limited: false }),
    "recorded matches without an account": history(refused("history_account_unavailable")),
    "recorded matches, signed out": history(refused("auth_required")),
    "recorded matches being read": history(refused("history_busy")),
    "a recorded match": { address: "/matches/1/minutes?at=725", answers: { ...recorded, client_live_get_history_window: recordedMatch() }, everyScale: true },
    "a recorded match whose video can't be played": {
        address: "/matches/1/minutes",
        answers: { ...recorded, client_live_get_history_window: recordedMatch({ wholeRecording: { url: "/missing.mp4", durationSec: 1860 } }) },
    },
    "a minute that isn't in the video": {
        address: "/matches/1/minutes?at=1000",
        answers: {
            ...recorded,
            client_live_get_history_window: recordedMatch({
                wholeRecording: { url: "/missing.mp4", durationSec: 900 },
                alignedWindows: [{ clockSegments: [{ startSec: 0, endSec: 900, mediaStartSec: 0, mediaEndSec: 900 }] }],
            }),
        },
    },
    "a match that wasn't recorded": { address: "/matches/2/minutes", answers: { ...recorded, client_live_get_history_window: refused("history_not_found") } },
    "list, second page failed": {
        address: "/matches",
        answers: {
            ...open,
            player_inspector_get_local_matches: ({ payload }: { payload: { page: number } }) =>
                payload.page === 1 ? page({ matches: matches.slice(0, 5), totalPages: 2 }) : refused("local_matches_cache_unavailable"),
        },
    },
    "list, client closed": { address: "/matches", answers: { player_inspector_get_local_matches: page(offline) } },
    "list not renewed": {
        address: "/matches",
        answers: { ...open, player_inspector_get_local_matches: page() },
        events: { "tarn:local-matches-updated": [{ puuid: "p-1", warning: "live_history_empty" }] },
    },
    "list, client never seen": empty("offline-no-account"),
    "list, nothing kept": empty("offline-cache"),
    "list being fetched": empty("background-refreshing"),
    "list of nothing, once the program has given up": {
        address: "/matches",
        answers: { player_inspector_get_local_matches: () => page({ ...nothing, syncStatus: timesAsked++ ? "cache-miss" : "background-refreshing" }) },
        events: { "tarn:local-matches-updated": [{ puuid: "p-1", warning: "live_history_empty" }] },
        after: () => find(".state.empty"),
    },
    "list during a match": empty("cache"),
    "list without matches": empty("cache-miss"),
    "list not answered": { address: "/matches", answers: { player_inspector_get_local_matches: never } },
    "list failed": { address: "/matches", answers: { player_inspector_get_local_matches: refused("local_matches_cache_unavailable") } },
    "champion select": { address: "/", answers: draft },
    "champion select, a suggested champion": { address: "/", answers: { ...draft, assets_resolve_game_icon: colour }, after: () => (location.hash = "/?champion=112") },
    "champion select, all set": applied({ success: true, partial: false, results: { perks: set, itemSet: set, summonerSpells: set } }),
    "champion select, partly set": applied({
        success: true, partial: true,
        results: { perks: { success: false, error: "rune_page_limit_reached" }, itemSet: { success: false, error: "HTTP 500" }, summonerSpells: set },
    }),
    "champion select, another champion": applied({ success: false, error: "bp_champion_mismatch", results: {} }),
    "champion select without a build": { address: "/", answers: { ...draft, ranked_get_build_by_hero: { success: false, error: "ranked_build_not_found" } } },
    "champion select, signed out": { address: "/", answers: { ...draft, client_live_get_snapshot: { authRequired: true } } },
    "players of a match": { address: "/", answers: { ...open, overlay_get_runtime_snapshot: { rawPhase: "InProgress" }, player_inspector_set_active: players() } },
    match: { ...loaded(detail()), everyScale: true },
    "match, client open": { address: "/matches/1/players", answers: { ...open, player_inspector_load_game: detail(), assets_resolve_game_icon: colour } },
    "match of others, from the second source": loaded(detail({ matchContext: {}, warning: "LCU credentials unavailable" })),
    "match without a source": loaded({ success: false, error: "match detail source unavailable" }),
    "match failed": loaded({ success: false, error: "LCU detail fetch failed: HTTP 500; SGP fallback failed: timed out" }),
} satisfies Samples;
