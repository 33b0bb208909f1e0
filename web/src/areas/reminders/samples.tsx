import { clickOn, find, never, refused, type Samples } from "../../../gallery/sample";

const rule = (id: string, text: string, conditions: object[], more: object = {}) => ({
    id, text, conditions, enabled: true, op: "and", cooldownSec: 30, delaySec: 0, ...more,
});
const self = { team: "my", position: "self", compare: "gte" };
const six = rule("r1", "到六级了，留意关键技能。", [{ kind: "stat", metric: "level", value: 6, ...self }], { name: "六级技能节点" });
const waves = rule("r2", "看一眼小地图。", [{ kind: "interval", value: 120, ...self }, { kind: "before_time", value: 900, ...self, compare: "lte" }]);
const dragon = rule("r3", "小龙要刷了，先推线再去。", [{ kind: "objective_spawn", objective: "dragon", value: 60, ...self }], { enabled: false, light: { color: "yellow" } });
const lesson = rule("l1", "他六级前别硬换血。", [{ kind: "opening_once", ...self }], {
    name: "阿狸打辛德拉", championBook: { ownChampion: "ahri", laneOpponent: "syndra" }, teachingOrigin: "imported",
    branches: [rule("b1", "他六级前别硬换血。", [{ kind: "opening_once", ...self }]), rule("b2", "他推线后多半去游走。", [{ kind: "opening_once", ...self }], { speak: false })],
});
const decks = [
    { id: "d1", name: "我的提醒", rules: [six, waves, dragon], masteredRuleIds: ["r3"] },
    { id: "d2", name: "中路基本功", rules: [lesson], source: { kind: "plaza", revision: 1 }, coverChampion: "ahri" },
    { id: "d3", name: "Ahri", rules: [waves], championKey: "ahri" },
    { id: "d4", name: "某位作者的打野课", rules: [dragon], source: { kind: "creator_pack", packId: "p" } },
];
const template = (id: string, nameZh: string, nameEn: string, textZh: string, textEn: string) => ({ id, version: 1, nameZh, nameEn, textZh, textEn, conditions: [] });
const pack = (name: string, description: string) => ({ name, description, locale: "zh-CN", scope: {}, rules: [six, dragon] });
const snapshot = (library: object = {}, session: object = {}) => ({
    library: {
        revision: 4, appliedDeckIds: ["d1"], decks, looseRules: [waves], favoriteRuleIds: ["r1"], favoriteTemplateIds: ["level-six"],
        conflictChoices: {}, builtinOverrides: [], ...library,
    },
    session: { sessionId: "s", gameId: "7", inGame: false, postGame: false, deckAtStart: null, counts: [], entries: [], failedDrafts: [], ...session },
    temporaryRules: [], packConflicts: [], templateTrialAvailable: false, legacyBackupChanged: false,
    templates: [
        template("map-check", "定时看地图", "Check the minimap", "看一眼小地图。", "Check the minimap."),
        template("level-six", "六级技能节点", "Level six checkpoint", "到六级了，留意关键技能。", "Level six. Check your key ability."),
    ],
    officialPacks: {
        packs: [{ id: "jungle", revision: 2, locales: { "zh-CN": pack("打野推荐", "关键的抓人和资源判断。"), "en-US": pack("Recommended Jungle", "Key gank and objective calls.") } }],
    },
});
const conflict = {
    triggerKey: "k", rule: "r1", ruleName: null, ruleText: six.text, conditions: six.conditions, deck: "d1", deckName: "我的提醒", message: "",
};
const conflicts = [
    { ...conflict, kind: "trigger", otherRuleId: "r9", otherRuleName: null, otherRuleText: "六级了，可以打一波。", otherDeckId: "d2", otherDeckName: "中路基本功", choice: null },
    { ...conflict, rule: "r3", ruleText: dragon.text, conditions: dragon.conditions, kind: "builtin", builtin: "resources", choice: false },
    { ...conflict, kind: "similar", otherRuleId: "r8", otherRuleName: null, otherRuleText: "六级别急着打。", otherDeckId: "d3", otherDeckName: "Ahri", choice: null },
];

const line = (id: string, text: string, more: object = {}) => rule(id, text, [], { teachingSubtitle: text, ...more });
const official = (id: string, name: string, championBook: object, branches: object[]) =>
    rule(id, "", [], { name, championBook, branches, teachingOrigin: "builtin_opening" });
const published = [
    official("opening-book-1", "开局对线教学", { ownChampion: "Ahri", laneOpponent: "Syndra" }, [
        line("o1", "一级站远一点，等她先交技能。"),
        line("o2", "她的推球冷却比你的魅惑短，二级先别抢。", { speak: false }),
    ]),
    official("opening-book-2", "阿狸打刺客", { ownChampion: "Ahri", opponentClass: "assassin" }, [line("o3", "三级以后留着魅惑。")]),
    official("opening-book-3", "开局对线教学", { ownChampion: "Zed", laneOpponent: "Ahri" }, [line("o4", "六级前别硬进。")]),
];
const books = (cards: object[], more: object = {}) => ({
    catalog: { cards: [lesson, ...cards], catalogUnavailable: false, multiEnabled: true, ...more },
    preview: { selected: ["l1", "opening-book-1"], overridden: ["opening-book-2"], ...more },
});

// Until when what is asked can be answered
const soon = () => Date.now() + 59_500;
const spoken = rule("v1", "检查位置", [six.conditions[0]!], { cooldownSec: 120 });
const understood = (more: object = {}, of: object = {}) => ({
    handled: true, kind: "preview", message: "", previewId: "p", expiresAtMs: soon(), preview: { action: "create", rule: { ...spoken, ...of }, ...more },
});
const asks = (message: string, more: object = {}) => ({ handled: true, kind: "clarify", message, clarificationId: "c", expiresAtMs: soon(), choices: [], ...more });
const openNumber = {
    missing: [{ conditionIndex: 0, field: "seconds", unit: "秒", min: 15, max: 300, suggestions: [60, 90, 120] }],
    pendingRule: rule("n", "插眼", [{ kind: "enemy_jungler_unseen", seconds: null }]),
};

type Asked = { payload: { op: string; action: string } };
const answers = (known: object = snapshot(), more: Record<string, unknown> = {}, lessons: Record<string, unknown> = books(published)) => ({
    auth_read_session: { user: { id: 1 } },
    coach_voice_control: ({ payload: { op, action } }: Asked) =>
        op === "reminder_books" ? lessons[action] : op === "reminder_library" ? (more[action] ?? { snapshot: known, pack_conflicts: { conflicts: [] } }[action]) : (more[op] ?? []),
});
const alert = (id: number, text: string, status: string, reason = "", more: object = {}) => ({ id, text, status, reason, ...more });
const write = (selector: string, text: string) => async () => {
    const field = await find<HTMLTextAreaElement>(selector);
    field.value = text;
    field.dispatchEvent(new InputEvent("input", { bubbles: true }));
    await find(".take-over, .state.failed");
};
const preview = { pack: pack("中路基本功", "对线期最常忘的几件事。"), replacesDeckId: null, updatesDeckId: null };
const tried = (gameId: string, atSix: number[], atDragon: number[] | null) => {
    const judged = (of: { name?: string; text: string }, gameTimes: number[] | null) =>
        ({ ruleId: of.text, name: of.name ?? null, text: of.text, gameTimes, inactiveAtDensity: false, ...(!gameTimes && { unavailableReason: "no_visual" }) });
    const game = { gameId, available: true, unavailableReason: null, visualAvailable: false, rules: [judged(six, atSix), judged(dragon, atDragon)] };
    return { ...game, byDensity: { quiet: game, standard: game, detailed: game } };
};
const packTrial = {
    games: [
        tried("5", [402], null), tried("4", [398, 1310], [280, 640, 985]), tried("3", [], null),
        { gameId: "2", available: false, unavailableReason: "no_recording", rules: null, visualAvailable: false },
    ],
    missingRecordingCount: 1, missingVisualCount: 3, incomplete: false,
};
/** The player says when he wants to be reminded, and the program answers this. */
const said = (reply: () => object) => ({
    address: "/reminders",
    answers: {
        ...answers(),
        coach_voice_control: (asked: Asked) => (asked.payload.op.startsWith("reminders_") ? reply() : answers().coach_voice_control(asked)),
    },
    after: async () => {
        const field = await find<HTMLTextAreaElement>(".say-reminder textarea");
        field.value = "我到六级提醒我检查位置；冷却两分钟";
        field.dispatchEvent(new InputEvent("input", { bubbles: true }));
        await find(".say-reminder .button:not([disabled])");
        await clickOn(".say-reminder .button")();
        await find(".reminder-talk, .say-reminder .notice");
    },
});
const entry = (made: object, saved = false) => ({ rule: made, saved, savedDeckId: null, savedRuleId: null, removed: false });

const chooseMatchUp = async () => {
    for (const place of [1, 2]) {
        await clickOn(`.lesson-match-up > .one-of:nth-child(${place}) > button`)();
        await clickOn(`.lesson-match-up .one-of-list button:nth-of-type(${place})`)();
    }
    await find(".told-lessons");
};

export default {
    plan: { address: "/reminders", everyScale: true, answers: answers() },
    "a reminder that can't ring": {
        address: "/reminders",
        answers: {
            ...answers(snapshot({ decks: [{ id: "d1", name: "我的提醒", rules: [rule("r7", "插眼", [{ kind: "enemy_jungler_unseen", seconds: 30 }]), six] }] })),
            ostrel_get_health: { status: "disabled" },
        },
    },
    "for the first time": { address: "/reminders", answers: { ...answers(), onboarding_tips_state: { generation: 0, keys: [] } }, after: () => find(".say-reminder .notice") },
    "nobody can be heard": {
        address: "/reminders",
        answers: {
            ...answers(),
            companion_local_asr_get_status: { state: "ready" },
            companion_voice_capture_start: refused("没有找到可用的麦克风"),
            companion_voice_capture_complete: null,
        },
        after: async () => {
            await clickOn(".say-reminder .button:last-child")();
            await find(".say-reminder .notice");
        },
    },
    "changes that aren't saved": {
        address: "/reminders?plan=d1&edit=r2",
        answers: answers(),
        after: async () => {
            await clickOn(".reminder-editor .choice button:last-child")();
            location.hash = "/reminders";
            await find(".unsaved");
        },
    },
    "a creator's plan": { address: "/reminders?plan=d4", answers: answers() },
    "a plan without reminders": { address: "/reminders?plan=d9", answers: answers(snapshot({ decks: [{ id: "d9", name: "新方案", rules: [] }], appliedDeckIds: [] })) },
    "no plan": { address: "/reminders", answers: answers(snapshot({ decks: [], looseRules: [], appliedDeckIds: [] })) },
    "a reminder in one sentence": { ...said(understood), everyScale: true },
    "several in one text": said(() =>
        understood({ notes: ["冷却时间是软件加的。"] }, {
            branches: [spoken, { ...spoken, id: "v2", text: "看一眼小地图" }],
            unsupportedBranches: [{ id: "u", sourceText: "他心情不好的时候", reason: "这个结果还有无法可靠判断或缺失的条件。" }],
        }),
    ),
    "a number that wasn't said": said(() => asks("还差数字，请填写后继续核对。", openNumber)),
    "a choice to make": said(() => asks("这些条件要全部满足，还是任意一个满足？当前一条提醒只支持同一种组合关系，请明确选择。", { choices: [{ id: "0", label: "全部满足" }, { id: "1", label: "任意满足" }] })),
    "a question about a reminder": said(() => asks("达到条件后，要提醒你什么？请只补充提醒内容，最多200字。")),
    "a sentence that isn't understood": said(() => ({ handled: true, kind: "unsupported", message: "没有识别清楚，这次没有启用提醒。", success: false })),
    "a reminder saved": said(() => ({ handled: true, kind: "saved", message: "提醒已保存。" })),
    "during a match": { address: "/reminders", answers: answers({ ...snapshot({}, { inGame: true }), templateTrialAvailable: true }) },
    "reminders not in use": { address: "/reminders?plan=none", answers: answers() },
    "reminders in each other's way": { address: "/reminders?plan=conflicts", answers: answers(undefined, { pack_conflicts: { conflicts } }) },
    "a new reminder": { address: "/reminders?plan=d1&edit=new", answers: answers() },
    "a reminder being edited": { address: "/reminders?plan=d1&edit=r2", answers: answers() },
    "a new condition": { address: "/reminders?plan=d1&edit=r2", answers: answers(), after: clickOn(".reminder-when .one-of > .button") },
    "a reminder refused": {
        address: "/reminders?plan=d1&edit=new",
        answers: answers(undefined, { save_rules: refused("invalid_reminder") }),
        after: clickOn(".reminder-editor menu .main"),
    },
    "reminders loading": { address: "/reminders", answers: { coach_voice_control: never } },
    "reminders unreadable": { address: "/reminders", answers: { coach_voice_control: refused("invalid_reminder_library") } },
    lessons: { address: "/reminders/lessons", answers: answers() },
    "a lesson of the program": { address: "/reminders/lessons", answers: answers(), after: clickOn(".lesson > button[aria-expanded]") },
    "lessons of a match-up": { address: "/reminders/lessons", answers: answers(), after: chooseMatchUp },
    "lessons out of reach": { address: "/reminders/lessons", answers: answers(undefined, {}, books([], { catalogUnavailable: true, selected: ["l1"], overridden: [] })), after: chooseMatchUp },
    "lessons signed out": { address: "/reminders/lessons", answers: { ...answers(), auth_read_session: null } },
    "a lesson being edited": { address: "/reminders/lessons", answers: answers(), after: clickOn(".lesson > .quiet") },
    "a lesson's lines that aren't saved": {
        address: "/reminders/lessons",
        answers: answers(),
        after: async () => {
            await clickOn(".lesson > .quiet")();
            await clickOn(".lesson-lines .switch")();
            await clickOn(".lesson > .quiet")();
            await find(".unsaved");
        },
    },
    "no lessons": { address: "/reminders/lessons", answers: answers(snapshot({ decks: [] }), {}, books([])) },
    "a plan to pass on": { address: "/reminders/sharing?plan=d1", answers: answers(undefined, { export_pack: { code: `TRP1-${"Zm9vYmFyIHF1eA".repeat(20)}` } }) },
    "a plan to take over": {
        address: "/reminders/sharing",
        answers: answers(undefined, {
            pack_conflicts: { conflicts: conflicts.map((each) => ({ ...each, deck: "pasted", deckName: preview.pack.name })), preview },
        }),
        after: write(".share-code", "TRP1-abc"),
    },
    "a plan that says to be newer": {
        address: "/reminders/sharing",
        answers: answers(undefined, {
            pack_conflicts: {
                conflicts: [],
                preview: {
                    pack: { ...preview.pack, rules: [{ ...six, text: "六级了，去上路" }, dragon, { ...waves, name: "推线" }] },
                    updatesDeckId: "d1",
                    replacesDeckId: null,
                },
            },
        }),
        after: write(".share-code", "TRP1-abc"),
    },
    "a plan tried on matches": {
        address: "/reminders/sharing",
        answers: { ...answers(undefined, { pack_conflicts: { conflicts: [], preview }, backtest_pack: packTrial }), settings_get_reminder_preferences: { reminderDensity: "standard" } },
        after: async () => {
            await write(".share-code", "TRP1-abc")();
            await clickOn(".pack-trial button")();
            await find(".rule-trial");
        },
    },
    "the player's plan tried on matches": {
        address: "/reminders",
        answers: { ...answers(undefined, { export_pack: { code: "TRP1-abc" }, backtest_pack: packTrial }), settings_get_reminder_preferences: { reminderDensity: "standard" } },
        after: async () => {
            await clickOn(".pack-trial button")();
            await find(".rule-trial");
        },
    },
    "a plan that is off": { address: "/reminders?plan=d2", answers: answers() },
    "a plan's code with a fault": {
        address: "/reminders/sharing",
        answers: answers(undefined, { pack_conflicts: refused("pack_checksum_mismatch") }),
        after: write(".share-code", "TRP1-abd"),
    },
    "after a match": {
        address: "/reminders/last-match",
        answers: answers(
            snapshot({}, {
                postGame: true, entries: [entry({ ...six, id: "t1" }), entry({ ...waves, id: "t2" }, true)],
                counts: [{ rule: "r2", fireCount: 9, playbackCount: 9 }, { rule: "r1", fireCount: 1, playbackCount: 1 }],
                failedDrafts: [{ id: "f", originalText: "等他没闪现的时候告诉我", reason: "没听懂要提醒谁。" }],
            }),
        ),
    },
    "what was heard in a match": {
        address: "/reminders/last-match",
        answers: answers({
            ...snapshot({}, {
                postGame: true,
                postgameReview: { reviewSourcePlaybackByGame: [{ sourceGameId: "7001", modes: ["sound", "audio"] }, { sourceGameId: "7002", modes: ["caption_only"] }] },
                teachingCards: [{
                    id: "l1", name: "开局对线教学", original: "",
                    sentences: [
                        { id: "b1", original: null, subtitle: "他六级前别硬换血。", spoken: null, played: true, startedGameTime: 95, reason: null },
                        { id: "b2", original: null, subtitle: "他推线后多半去游走。", spoken: null, played: false, startedGameTime: null, reason: "本局未触发" },
                    ],
                }],
            }),
            reviewSources: [{ rule: "r1", game: "7001" }],
        }, {
            alert_history: {
                alerts: [
                    alert(5, "小龙要刷了，先推线再去。", "ended"), alert(4, "看一眼小地图。", "skipped", "player_busy"),
                    alert(3, "六级别急着打。", "skipped", "merged_with_similar", { otherText: "到六级了，留意关键技能。" }),
                    alert(2, "对面打野在上路。", "interrupted", "preempted"), alert(1, "先控线。", "failed", "NotAllowedError"),
                ],
            },
        }),
    },
    "a match that isn't recorded": {
        address: "/reminders/last-match",
        answers: answers({ ...snapshot({}, { postGame: true, postgameReview: false }), reviewSources: [{ rule: "r1", game: "7001" }] }),
    },
    "the only match that wasn't recorded": {
        address: "/reminders/last-match",
        answers: answers({ ...snapshot({}, { postGame: true, postgameReview: { unavailableReason: "no_recording" } }), reviewSources: [{ rule: "r1", game: "7001" }] }),
    },
    "the last match, back in the lobby": {
        address: "/reminders/last-match",
        answers: answers(
            snapshot({}, {
                lastMatch: {
                    sessionId: "s0", gameId: "7", postGame: true, deckAtStart: null, entries: [entry({ ...six, id: "t1" }), entry({ ...waves, id: "t2" }, true)],
                    counts: [{ rule: "r2", fireCount: 9, playbackCount: 9 }], failedDrafts: [],
                },
            }),
        ),
    },
    "after a match without reminders": { address: "/reminders/last-match", answers: answers() },
} satisfies Samples;
