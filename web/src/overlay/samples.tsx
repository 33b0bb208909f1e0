import { find, never, type Samples } from "../../gallery/sample";
import { currentLocale } from "../shared/texts";
import type { TrainingQuestion } from "../shared/training";
import type { AnswerText } from "./contract";
import { type AlgoResult, newsOf } from "./draft/advice";
import { PanelFrame } from "./draft/panel_frame";
import { Question } from "./draft/question";
import { Team } from "./draft/team";
import { Told } from "./draft/told";
import { AskOpinion } from "./opinion";
import { Overlay } from "./overlay";
import { Answer } from "./talk/answer";

const estimates = (ranges: ([number, number] | null)[]) => ({
    entries: ranges.map((range, i) => ({ slot: "QWER"[i], estimatedAfterUseSecondsRange: range })),
});
const zed = {
    available: true,
    championKey: "zed",
    championName: "影流之主",
    level: 11,
    items: [{ id: 3142 }, { id: 1036 }, { id: 3158 }, { id: 6692 }],
    skillEstimates: estimates([[5, 5], [14, 20], [3, 4], [84, 120]]),
};
const inMatch = { "tarn:overlay-runtime-snapshot": [{ presentation: "live_minimal" }], "tarn:coach-enemy-skill-update": zed };
const timers = (count: number) =>
    ["Drake", "Baron", "Top", "Ward", "Recall"].slice(0, count).map((label, i) => ({ id: label, label, expiresAtMs: Date.now() + 60_000 * (i + 1) }));

const flashes = ["Ahri", "MonkeyKing", "Nunu"].map((champion, i) => ({
    id: champion, champion, role: "MID", label: "Enemy Mid", expiresAtMs: Date.now() + 90_000 * (i + 1),
    championNames: { "zh-CN": ["阿狸", "猴子", "努努"][i]!, "en-US": ["Ahri", "Wukong", "Nunu & Willump"][i]! },
}));

const spawning = ["elder", "baron"].map((objective, i) => ({ id: objective, objective, expiresAtMs: Date.now() + 25_000 * (i + 1) }));

const returning = [
    { id: "1", role: "MID", championNames: { "zh-CN": "辛德拉", "en-US": "Syndra" }, expiresAtMs: Date.now() + 22_000 },
    { id: "2", role: "ADC", championNames: { "zh-CN": "龙王", "en-US": "Aurelion Sol" }, expiresAtMs: Date.now() + 64_000 },
];

const firstItems = [{ itemId: 1056, name: "多兰之戒", quantity: 1 }, { itemId: 2003, name: "生命药水", quantity: 2 }];

// What is shown of answers
const answers: Record<string, [en: AnswerText, zh: AnswerText]> = {
    "when the dragon comes": [
        { question: "When is dragon?", conclusion: "dragon in 50 seconds. Based on the current kill announcements" },
        { question: "龙什么时候刷？", conclusion: "小龙还有50秒，按当前击杀播报计时" },
    ],
    "whether to push": [
        { conclusion: "Don't push deep. Their jungler is unseen; stop at the middle", situation: "Situation: Mid wave is around the middle; their jungler is unseen" },
        { conclusion: "别压深，打野没露头，推到中间就收", situation: "局面：中路线在中间附近，对面打野没露头" },
    ],
    "below which health a combo kills": [
        { question: "Can I kill Ahri?", conclusion: "Ahri dies below 830 health, with Ignite below 1170 health. Full combo does about 1100, 1580 with Ignite", situation: "If everything hits. Watch for Zhonya's." },
        { question: "能杀阿狸吗", conclusion: "阿狸830血以下能杀，带点燃1170血以下；一套约1100", situation: "按技能全中算。留意对手金身。" },
    ],
};

const task = (taskId: string, tone: string, text: string) => ({ taskId, text, statusLight: { tone } });
const taskRecord = (name: string, importanceLabel: string, statusLabel: string, representativeMetric: string) => ({
    name,
    importanceLabel,
    statusLabel,
    representativeMetric,
});
const tasks = {
    state: "available",
    selectedTaskId: "early_resources",
    compactLines: [
        task("no_low_quality_death", "muted", "保底 稳住 0分｜保持中｜待3分钟开始"),
        task("early_resources", "go", "核心 前期资源 12分·C｜推进中｜线稳后去小龙"),
        task("mid_lane_pressure", "danger", "任务 中路压制 0分·D｜未起步｜补刀领先"),
    ],
    tasksById: {
        no_low_quality_death: { ...taskRecord("Stay alive", "保底", "保持中", "待3分钟开始"), rawScore: 0, grade: "pending" },
        early_resources: { ...taskRecord("Objectives", "核心", "推进中", "Drake once the wave is safe"), rawScore: 12, grade: "C" },
        mid_lane_pressure: { ...taskRecord("Press the lane all the time", "任务", "未起步", "Lead in creeps"), rawScore: 0, grade: "D" },
    },
};
const won = { title: "✅ 前期资源 +10分", label: "05:12 拿下小龙", taskName: "Objectives", points: 10 };
const brief = {
    caption: "Game focus",
    text: "Farm safely until level six, then look for the first dragon with your jungler.",
    reasons: ["Syndra wins early trades", "Your jungler plays for the bottom side"],
};
const fight = {
    state: "available",
    activeTaskIds: ["peel", "smite"],
    tasksById: { peel: { goalText: "Stay beside your carry" }, smite: { goalText: "Ward behind the dragon first" } },
    trigger: { fightReadiness: { status: "wait_for_team", label: "等队友到齐", short: "先占视野" } },
    ttlMs: 600_000,
};
const noTasks = (reason: string) => ({ state: "unavailable", gameId: 7001, unavailable: { reason } });

const plan = {
    ready: true,
    mainlineGeneration: 1,
    openingBrief: {
        title: "Farm to six",
        summary: "Ahri wins the lane once she has her ultimate. Until then a calm lane is a good lane.",
        steps: ["Take the first three waves near your tower", "Ward the river at 2:40", "Push, then look at the bottom lane"],
        boundary: "No long trades while their jungler isn't seen",
    },
};
const noPlan = { ready: false, openingBriefStatus: "unavailable", phase: "opening", mainlineGeneration: 2 }; // of another match

const lessonPart = {
    nativeId: "n1", paragraph: { id: "p1" }, loading: false, partIndex: 0, nextPartText: null,
    text: "Syndra wins the first two levels. Stay behind your minions and take what is safe.",
    voiceContext: { gameId: "7001" },
    speech: { priority: 35, expiresAtMs: Date.now() + 600_000, locale: "en-US" },
};
const voiceAnswers: Partial<Record<string, unknown>> = {
    mainline_narration: lessonPart, claim: { granted: true }, renew: { granted: true },
    voice_profile: { voiceId: "viviro", revision: 0 },
};

const hero = (key: string) => ({ hero: { key } });
const training = { id: "mid_lane_impact", successTarget: 2, status: "observing", progress: { successes: 1 } };
const draftAdvice: AlgoResult = {
    _role: "TOP",
    top_picks: [{ ...hero("Garen"), wr: 0.53, matchup_enemy_key: "Darius" }, { ...hero("Malphite"), wr: 0.515 }, { ...hero("Ornn"), wr: 0.51 }],
    draft_decision: { recommended_bans: [hero("Zed"), hero("Yasuo"), hero("Vayne")], likely_enemy_picks: [hero("Jinx"), hero("Thresh")] },
    match_forecast: {
        lanes: {
            TOP: { my_key: "Garen", enemy_key: "Darius", matchup_wr: 0.48 },
            JUNGLE: { my_key: "LeeSin", enemy_key: "MonkeyKing", matchup_wr: 0.51 },
            MID: { my_key: "Ahri", enemy_key: "Syndra", matchup_wr: 0.5 },
            ADC: { my_key: "MissFortune" },
            SUPPORT: { matchup_wr: 0.49 },
        },
    },
    team_strategy: { lineup_coach: { headline: "Ahri roams first; fight for the second dragon." } },
};
const inDraft = (result: object | null): Samples[string] => ({
    style: "overlay",
    size: [320, 400],
    answers: { overlay_set_pregame_layout: { success: true }, overlay_fit_pregame_text: { success: true } },
    events: {
        "tarn:overlay-runtime-snapshot": [{ presentation: "draft_bp" }],
        "tarn:draft-session-update": [{ bpFocusedRole: "TOP" }],
        "tarn:algo-result": [result],
    },
    show: () => <Overlay first={currentLocale()} />,
});

const toTake = [[103, "B"], [266, "S"], [81, "A"], [11, "?"], [21, "A"], [62, "C"], [99, "S"], [136, "D"], [412, "B"], [111, "?"]];
const inMayhemDraft = (heroes: (string | number)[][], runtime: object = {}): Samples[string] => ({
    style: "overlay",
    size: [430, 540],
    events: {
        "tarn:overlay-runtime-snapshot": [{ presentation: "draft_mayhem" }],
        "tarn:mayhem-overlay-data": [
            {
                presentation: "overlay_mayhem_draft_heroes",
                currentHeroes: heroes.map(([id, display_grade], offeredIndex) => ({ id, display_grade, offeredIndex })),
                runtime,
            },
        ],
    },
    show: () => <Overlay first={currentLocale()} />,
});

const inPanel = (show: Extract<Samples[string], { show: unknown }>["show"], answers: object = {}): Samples[string] => ({
    style: "overlay",
    size: [320, 400],
    answers: { overlay_draft_panel_state: { pinned: true }, ...answers },
    show,
});
const question: TrainingQuestion = {
    sessionKey: "d", challengeId: "top_lane_impact", decision: "pending", canAccept: true,
    get statusLabel() {
        return currentLocale() === "zh-CN" ? "进入游戏前确认是否接受本局挑战" : "Before the game starts, choose whether to take this challenge.";
    },
};
const told = { normalizedAlgo: newsOf(draftAdvice) };
const teammate = (slot: string, championId: number, assignedPosition: string, won: number, gameName?: string) => ({
    slot, championId, assignedPosition, isSelf: slot === "A1", status: gameName ? "loaded" : "hidden",
    identity: gameName && { gameName },
    ranked: [{ queueType: "RANKED_SOLO_5x5", tier: "PLATINUM", division: "II" }],
    recentGames: Array.from({ length: 10 }, (_, game) => ({ gameId: game, queueId: 420, championId, win: game < won })),
});
const teammates = [
    teammate("A1", 86, "top", 6, "Wren"), teammate("A2", 64, "jungle", 4, "SilverMoth"), teammate("A3", 103, "middle", 7, "Quiet River of the North"),
    teammate("A4", 0, "bottom", 5, "Marlow"), teammate("A5", 412, "utility", 0),
];
const team = { teams: { ally: ["A1", "A2", "A3", "A4", "A5"], enemy: [] }, players: Object.fromEntries(teammates.map((each) => [each.slot, each])) };

export default {
    draft: inDraft(draftAdvice),
    "draft, its picks alone": inPanel(() => <PanelFrame panel="draft_bp"><Told panel="draft_bp" content={{ ...told, bp: { role: "TOP" } }} /></PanelFrame>),
    "draft, its lanes alone": inPanel(() => <PanelFrame panel="draft_summary"><Told panel="draft_summary" content={told} /></PanelFrame>),
    "draft, the teammates": inPanel(() => <PanelFrame panel="draft_team"><Team /></PanelFrame>, { player_inspector_set_active: team }),
    "draft, a question about training": {
        ...inDraft(draftAdvice),
        size: [320, 500],
        events: { ...inDraft(draftAdvice).events, "tarn:draft-session-update": [{ bpFocusedRole: "TOP", trainingChallengePrompt: question }] },
    },
    "draft, that question alone": inPanel(() => <PanelFrame panel="draft_challenge"><Question asked={{ ...question, canAccept: false }} /></PanelFrame>),
    "draft, being worked out": inDraft({ top_picks: [], selected_pick: { scoring_status: "pending" } }),
    "draft, no advice": inDraft({ error: true }),
    "draft, no room beside the client": {
        ...inDraft(draftAdvice),
        size: [92, 42],
        events: { "tarn:overlay-runtime-snapshot": [{ presentation: "draft_bp" }], "tarn:pregame-layout-state": [{ rail: true }] },
    },
    "mayhem draft": inMayhemDraft(toTake),
    "mayhem draft, before there are grades": inMayhemDraft(toTake.map(([id]) => [id!, "?"])),
    "mayhem draft without the service": inMayhemDraft(toTake.map(([id]) => [id!, "?"]), { unavailableReason: "not_offered" }),
    "mayhem draft, nobody to take": inMayhemDraft([]),
    lesson: {
        style: "overlay",
        size: [1280, 720],
        answers: {
            coach_voice_control: ({ payload }: { payload: { op: string } }) => voiceAnswers[payload.op] ?? [],
            speech: never, // it is being spoken
        },
        events: {
            ...inMatch,
            "tarn:opening-brief-update": [{ teachingOnly: true, teachingQueue: { cardId: "c1", paragraphs: [{ id: "p1" }] } }],
            "tarn:mainline-teaching-signal": [{ level: 1, gameTime: 100 }],
        },
        show: () => <Overlay first={currentLocale()} />,
    },
    "the player is heard": {
        style: "overlay",
        size: [1280, 720],
        answers: { companion_voice_capture_start: { success: true } },
        events: { ...inMatch, "tarn:voice-ptt-hold": { down: true, reason: "pressed" } },
        show: () => <Overlay first={currentLocale()} />,
        after: () => find("[data-surface=voice-control]"),
    },
    "he gets an answer": {
        style: "overlay",
        size: [1280, 720],
        events: {
            ...inMatch,
            "tarn:companion-command-result": { result: { message: "Logged the enemy mid laner's Flash. Back in about 300 seconds." } },
        },
        show: () => <Overlay first={currentLocale()} />,
        after: () => find("[data-surface=voice-caption]"),
    },
    ...Object.fromEntries(Object.entries(answers).map(([what, [en, zh]]) => [`he is told ${what}`, {
        style: "overlay",
        size: [1280, 720],
        show: () => <Answer panel="voice-caption" {...(currentLocale() === "zh-CN" ? zh : en)} />,
    }])),
    plan: {
        style: "overlay",
        size: [1280, 720],
        events: { ...inMatch, "tarn:opening-brief-update": [plan], "tarn:quest-runtime-state-update": [tasks] },
        show: () => <Overlay first={currentLocale()} />,
    },
    tasks: {
        style: "overlay",
        size: [1280, 720],
        events: {
            ...inMatch,
            "tarn:quest-runtime-state-update": [tasks],
            "tarn:quest-progress-toast": [won],
            "tarn:coach-reference-update": [{ show: true, champion: "Zed", expiresAtMs: Date.now() + 60_000, skillEstimates: zed.skillEstimates }],
        },
        show: () => <Overlay first={currentLocale()} />,
    },
    "the early tasks are over, and a skill point is left": {
        style: "overlay",
        size: [1280, 720],
        events: {
            ...inMatch,
            "tarn:quest-runtime-state-update": [tasks],
            "tarn:quest-phase-rating-update": [{ phaseId: "early_plan", overallRawScore: 48, overallGrade: "B" }],
            "tarn:coach-reference-update": [{
                show: true, champion: "Zed", expiresAtMs: Date.now() + 60_000, skillEstimates: zed.skillEstimates, gameTime: 400,
                ownSkillUpgrade: { opportunityKey: "7001:6", unspentPoints: 1, recommendedSlot: "R" },
                ownSkillHud: { clientRect: [0, 0, 1280, 720], viewport: [1280, 720], referenceScale: (720 / 1080) * 0.83 },
            }],
        },
        show: () => <Overlay first={currentLocale()} />,
        after: () => new Promise((overlooked) => setTimeout(overlooked, 5500)),
    },
    "the match begins": {
        style: "overlay",
        size: [1280, 720],
        events: {
            ...inMatch,
            "tarn:coach-reference-update": [{ show: false, champion: null, expiresAtMs: Date.now() + 60_000, gameTime: 8, starter: { options: [{ items: firstItems }] } }],
        },
        show: () => <Overlay first={currentLocale()} />,
    },
    "did the tip help?": {
        style: "overlay",
        size: [1280, 720],
        show: () => <AskOpinion decision={{}} text="Ward the river, then come back." judge={() => {}} />,
    },
    "tasks and a training goal": {
        style: "overlay",
        size: [1280, 720],
        events: {
            ...inMatch,
            "tarn:quest-runtime-state-update": [{ ...tasks, trainingChallenge: training }],
            get "tarn:training-challenge-toast"() {
                return [{ challengeId: "mid_lane_impact", title: currentLocale() === "zh-CN" ? "训练挑战 +1" : "Training challenge +1" }];
            },
        },
        show: () => <Overlay first={currentLocale()} />,
    },
    "new tasks": {
        style: "overlay",
        size: [1280, 720],
        events: {
            ...inMatch,
            "tarn:opening-brief-update": [plan],
            "tarn:quest-runtime-state-update": [tasks],
            "tarn:quest-opening-brief-update": [brief],
        },
        show: () => <Overlay first={currentLocale()} />,
    },
    fight: {
        style: "overlay",
        size: [1280, 720],
        events: { ...inMatch, "tarn:quest-runtime-state-update": [tasks], "tarn:teamfight-taskbar-update": [fight] },
        show: () => <Overlay first={currentLocale()} />,
    },
    "no plan, no tasks": {
        style: "overlay",
        size: [1280, 720],
        events: {
            ...inMatch,
            "tarn:opening-brief-update": [noPlan],
            "tarn:quest-runtime-state-update": [noTasks("backend_unavailable")],
        },
        show: () => <Overlay first={currentLocale()} />,
    },
    "lane opponent": {
        style: "overlay",
        size: [1280, 720],
        events: { ...inMatch, "tarn:coach-reminder-timers-update": { timers: timers(5) }, "tarn:coach-flash-timers-update": { timers: flashes } },
        show: () => <Overlay first={currentLocale()} />,
    },
    "objectives are about to spawn": {
        style: "overlay",
        size: [1280, 720],
        answers: {
            coach_voice_control: ({ payload }: { payload: { op: string } }) =>
                payload.op === "objective_state" ? { timers: spawning } : (voiceAnswers[payload.op] ?? []),
        },
        events: inMatch,
        show: () => <Overlay first={currentLocale()} />,
        after: () => find("[data-surface=objective-timers]"),
    },
    "opponents come back": {
        style: "overlay",
        size: [1280, 720],
        answers: {
            coach_voice_control: ({ payload }: { payload: { op: string } }) =>
                payload.op === "lane_return_state" ? { timers: returning } : (voiceAnswers[payload.op] ?? []),
        },
        events: { ...inMatch, "tarn:overlay-passive-pointer": { kind: "down", id: "lane-return-timers" } },
        show: () => <Overlay first={currentLocale()} />,
    },
    "lane opponent, on both sides": {
        style: "overlay",
        size: [1280, 720],
        events: {
            ...inMatch,
            "tarn:coach-reference-update": [{ show: true, champion: "Zed", expiresAtMs: Date.now() + 60_000, skillEstimates: zed.skillEstimates }],
        },
        show: () => <Overlay first={currentLocale()} />,
    },
} satisfies Samples;
