import { clickOn, never, refused, type Samples } from "../../../gallery/sample";
import { currentLocale } from "../../shared/texts";

const address = "/growth";
const none = { matches: 0, deaths: 0 };
const noJungle = { matches: 0, top: 0, mid: 0, bot: 0, earlyMatches: 0, counters: 0 };
const nothing = { top: none, mid: none, adc: none, support: none, jungle: noJungle, backfillPending: false };
const full = {
    top: { matches: 84, deaths: 101 },
    mid: { matches: 31, deaths: 22 },
    adc: none,
    support: { matches: 1, deaths: 2 },
    jungle: { matches: 46, top: 31, mid: 52, bot: 70, earlyMatches: 17, counters: 21 },
    recent: Array.from({ length: 34 }, (_, match) => ({ position: ["TOP", "TOP", "MIDDLE", "JUNGLE"][match % 4], count: (match * 7) % 4 })),
    backfillPending: false,
};
const played = (matches: number) => {
    const match = (ago: number) => ({
        role: "TOP", gameDuration: 1800, cs: 170 + ((ago * 37) % 60) - ago, gold: 11_000 + ((ago * 911) % 2500), damage: 18_000 + ((ago * 1733) % 9000),
        deaths: (ago * 5) % 8, visionScore: 14 + ((ago * 3) % 12), killParticipation: 0.4 + ((ago * 7) % 30) / 100,
    });
    const [current, ...history] = Array.from({ length: matches }, (_, ago) => match(ago));
    return {
        player_inspector_get_local_matches: { matches: [{ gameId: 5210, championId: 86, gameCreation: Date.now(), gameDuration: 1800, kills: 0, deaths: 0, assists: 0 }], page: 1, totalPages: 1, puuid: "p", syncStatus: "idle" },
        postgame_get_performance_inputs: { current, history },
    };
};
const answering = (answer: unknown, matches = 18) => ({ address, answers: { growth_gank_get_summary: answer, ...played(matches) } });

const day = 86_400_000;
const lastMatches = (["completed", "missed", "unassessed", "completed"] as const).map((outcome, daysAgo) => ({
    matchId: `${7004 - daysAgo}`, tier: "gold_plus", outcome, attempts: 2, successes: outcome === "completed" ? 1 : 0,
    recordedAtMs: Date.now() - daysAgo * day,
}));
const training = {
    offered: true, id: "mid_lane_impact", tier: "gold_plus", attemptLimit: 2, successTarget: 1, streakTarget: 2, state: "active",
    progress: { attempts: 0, successes: 0, currentStreak: 1, matchCompleted: false },
    recentMatches: lastMatches, weeklyHistory: { matches: lastMatches },
};
const question = (canAccept: boolean, zh: string, en: string) => ({
    address: "/",
    answers: {
        runtime_get_lcu_diagnostic: { status: "ready", currentSummoner: { gameName: "Lindenwald", tagLine: "2207" } },
        overlay_get_runtime_snapshot: { rawPhase: "ChampSelect" },
        player_inspector_set_active: never,
        client_live_get_snapshot: () => ({
            authRequired: false,
            training: {
                sessionKey: "d", challengeId: "mid_lane_impact", decision: "pending", canAccept,
                statusLabel: currentLocale() === "zh-CN" ? zh : en,
            },
        }),
    },
});

export default {
    training: { address, answers: { growth_gank_get_summary: full, training_challenge_get_profile: training }, everyScale: true },
    "a training goal is chosen": {
        address,
        answers: { growth_gank_get_summary: full, training_challenge_get_profile: { ...training, recentMatches: [], weeklyHistory: { matches: [] } } },
        after: clickOn(".one-of button"),
    },
    "asked to train": question(true, "进入游戏前确认是否接受本局挑战", "Before the game starts, choose whether to take this challenge."),
    "a goal of another role": question(false, "这局不是中路，挑战不记录", "You are not playing Mid this game, so the challenge is not recorded."),
    full: { ...answering(full), everyScale: true },
    "still reading": answering({ ...nothing, top: { matches: 12, deaths: 9 }, backfillPending: true }),
    "no matches": { address, answers: { growth_gank_get_summary: nothing } },
    "a few matches": answering({ ...nothing, top: { matches: 4, deaths: 3 }, recent: [1, 0, 2, 0].map((count) => ({ position: "TOP", count })) }, 4),
    "client closed": answering(refused("current account unavailable")),
    loading: answering(never),
    "tried again": {
        ...answering(({ resetFailures }: { resetFailures: boolean }) => (resetFailures ? full : refused("disk I/O error"))),
        after: clickOn(".state.failed button"),
    },
} satisfies Samples;
