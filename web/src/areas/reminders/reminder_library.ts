import { call, Failure } from "../../shared/call";
import { source } from "../../shared/source";
import type { PackTrial } from "./pack_trial";
import type { Practice } from "./practice";

// The player's reminders as the program keeps them: plans (the program calls them decks) with their reminders (rules),
// and everything that a page can do to them. Start with `library`, `change` and `saveRules`.

/** One thing that a reminder waits for. Its kinds, their fields and bounds stand in `resources/reminders/conditions.json`. */
export interface Condition {
    kind: string;
    team?: "my" | "enemy";
    position?: string;
    compare?: string;
    value?: number;
    [field: string]: unknown;
}

export type Role = "TOP" | "JUNGLE" | "MID" | "ADC" | "SUPPORT";

/** For whom a lesson about a champion is: for everybody, a champion, or a champion against another or a class of them. */
export interface ChampionBook {
    ownChampion?: string;
    laneOpponent?: string;
    opponentClass?: string;
}

/** A reminder. What the editor doesn't know must stay in it as it is. */
export interface Rule {
    /** 1 to 80 letters, digits, "-" and "_"; `crypto.randomUUID()` makes one. */
    id: string;
    enabled: boolean;
    name?: string;
    text: string;
    op: "and" | "or";
    /** One to six. */
    conditions: Condition[];
    /** How the conditions are joined, when "and" or "or" alone doesn't say it. */
    conditionLogic?: object;
    /** 0 to 3600. */
    cooldownSec: number;
    /** 0 to 600, whole. */
    delaySec?: number;
    /** 1 to 20, whole. */
    maxPerGame?: number;
    /** It speaks unless this is false. */
    speak?: boolean;
    showText?: boolean;
    sound?: "ding" | "dingdong" | "alert";
    light?: { color: "red" | "yellow" | "green"; holdSec?: number };
    capsule?: object;
    roles?: Role[];
    /** It holds for the running match alone. */
    sessionOnly?: boolean;
    /** It says something else in each situation; then the rule itself shows what the first of them is. */
    branches?: Situation[];
    /** "official:ID@REVISION" for what came with one of the program's plans */
    origin?: string;
    /** A lesson about a champion; the player's own ones have the origin "imported". */
    championBook?: ChampionBook;
    teachingOrigin?: string;
    [field: string]: unknown;
}

/** What an adapting reminder says in one situation. */
export type Situation = Rule & { branches?: never; sourceText?: string; teachingSubtitle?: string; teachingPanelOnly?: boolean };

/** What a plan was installed from. Plans of a creator can only be switched, not edited. */
export interface DeckSource {
    kind: "official" | "plaza" | "creator_pack" | "code";
    revision?: number;
    packId?: string;
    entryId?: string;
    /** The pack's id for "official". */
    id?: string;
}

export interface Deck {
    id: string;
    name: string;
    rules: Rule[];
    source?: DeckSource;
    /** It is this champion's plan: it is on whenever he is played, and never in `appliedDeckIds`. */
    championKey?: string;
    coverChampion?: string;
    rankPreset?: RankPreset;
    masteredRuleIds?: string[];
    builtins?: string[];
}

export type RankPreset = "silver" | "gold" | "platinum" | "emerald" | "diamond" | "master";

export interface Library {
    revision: number;
    /** Plans that are on, in the order in which their reminders count. */
    appliedDeckIds: string[];
    decks: Deck[];
    /** Reminders of no plan. They never fire: "Not in use". */
    looseRules: Rule[];
    favoriteRuleIds: string[];
    favoriteTemplateIds: string[];
    conflictChoices: Record<string, string>;
    builtinOverrides: string[];
    disabledChampionBooks?: string[];
    disabledBuiltinTeachingCards?: string[];
}

interface AnyConflict {
    /** Under it his choice stands in `conflictChoices`: the id of the reminder that is heard, or "both". */
    triggerKey: string;
    rule: string;
    ruleName: string | null;
    ruleText: string | null;
    conditions: Condition[];
    deck: string;
    deckName: string;
    /** Chinese. */
    message: string;
}

/** A reminder says what the program tells by itself. */
export interface ConflictWithProgram extends AnyConflict {
    kind: "builtin";
    /** Which of the program's own reminders says it already. */
    builtin: "returns" | "opponents" | "opening" | "resources";
    /** It speaks all the same: its id is in `builtinOverrides`. */
    choice: boolean;
}

/** Two reminders that get into each other's way. */
export interface ConflictOfTwo extends AnyConflict {
    /** The player chooses between two of "trigger"; the others only tell him. */
    kind: "identical" | "trigger" | "semantic" | "similar";
    otherRuleId: string;
    otherRuleName: string | null;
    otherRuleText: string | null;
    otherDeckId: string;
    otherDeckName: string;
    sameDeck: boolean;
    semanticDuplicate: boolean;
    choice: string | null;
    /** Only one of the two is heard at a time. */
    merges?: boolean;
    objective?: string;
}

export type Conflict = ConflictOfTwo | ConflictWithProgram;

export interface Template {
    id: string;
    version: number;
    nameZh: string;
    nameEn: string;
    textZh: string;
    textEn: string;
    conditions: Condition[];
}

/** A plan as it is passed on. */
export interface Pack {
    name: string;
    description: string;
    locale: string;
    scope: { championKeys: string[]; positions: string[] };
    /** They get their ids when they are taken over. */
    rules: Partial<Rule>[];
    coverChampion?: string;
    source?: Partial<DeckSource>;
    [field: string]: unknown;
}

export interface OfficialPack {
    id: string;
    revision: number;
    locales: Record<"zh-CN" | "en-US", Pack>;
}

/** What became of the reminders in the running match, or in the one that has just ended. */
export interface Session {
    sessionId: string;
    gameId: string;
    inGame: boolean;
    /** Now reminders that were made for the match alone can be kept with "batch_save". */
    postGame: boolean;
    deckAtStart: string | null;
    counts: { rule: string; fireCount: number; playbackCount: number }[];
    entries: { rule: Rule; saved: boolean; savedDeckId: string | null; savedRuleId: string | null; removed: boolean }[];
    /** Of reminders that were made from earlier matches. Null: not ready yet; false: matches aren't recorded to tell it by. */
    postgameReview?:
        | {
              reviewSourcePlaybackByGame?: { sourceGameId: string; modes: ("audio" | "sound" | "caption_only" | "unknown")[] }[];
              /** This match wasn't recorded, though others are. */
              unavailableReason?: "no_recording";
          }
        | false
        | null;
    /** What he asked for in vain. */
    failedDrafts: { id: string; originalText: string; reason: string }[];
    teachingCards?: {
        id: string;
        name: string | null;
        original: string;
        /** Set where the opponent wasn't known. */
        matchFallback?: string;
        sentences: {
            id: string;
            original: string | null;
            subtitle: string | null;
            spoken: string | null;
            played: boolean;
            startedGameTime: number | null;
            /** Why it wasn't heard, in the player's language. */
            reason: string | null;
        }[];
    }[];
    /** The match before, until the next one has begun. */
    lastMatch?: Omit<Session, "inGame" | "lastMatch">;
}

/** The match to look back at. Once the player is back in the lobby, nothing of it can be changed. */
export const matchShown = ({ lastMatch, ...session }: Session): Session => ({ ...session, ...(lastMatch && { ...lastMatch, postGame: false }) });

export interface Snapshot {
    library: Library;
    session: Session;
    /** Rules of the running match alone. */
    temporaryRules: Rule[];
    /** Of champions' plans only; ask "pack_conflicts" for others. */
    packConflicts: Conflict[];
    templates: Template[];
    officialPacks: { packs: OfficialPack[] };
    templateTrialAvailable: boolean;
    legacyBackupChanged: boolean;
    reviewSources?: { rule: string; game: string }[];
}

/** Null: the reminders of no plan. */
type DeckId = string | null;
type PastedPack = { code: string } | { item: Pack };
/** A reminder among the player's own lessons. */
type LessonAt = { deckId: DeckId; ruleId: string };

/** What can be done to the library, with what it needs. `change` adds the revision that the player saw. */
interface Changes {
    /** Plans. `deckId` null switches all off. */
    apply: { deckId: DeckId; enabled?: boolean };
    /** With an id of the page's own. It begins empty and off. */
    create: { deckId: string; name: string; championKey?: string; coverChampion?: string };
    rename: { deckId: string; name: string };
    delete: { deckId: string };
    /** All of `appliedDeckIds` in their new order. */
    reorder: { deckIds: string[] };
    set_deck_cover: { deckId: string; coverChampion: string | null };
    set_deck_champion: { deckId: string; championKey: string | null };
    set_deck_preset: { deckId: string; rankPreset?: RankPreset | null; rules?: Rule[]; masteredRuleIds?: string[] };

    /** Reminders; for editing them there is `saveRules`. */
    move_rule: { fromDeckId: DeckId; deckId: DeckId; ruleId: string };
    favorite_rule: { ruleId: string; favorite: boolean };
    /** Also switches it off, or on again. */
    set_rule_mastered: { deckId: string; ruleId: string; mastered: boolean };
    favorite_template: { templateId: string; favorite: boolean };
    /** `ruleId` is for the new reminder. */
    install_template: {
        deckId: DeckId;
        templateId: string;
        templateVersion: number;
        ruleId: string;
        locale: "zh-CN" | "en-US";
    };
    /** Each list replaces the stored one as a whole. */
    conflict_choices: { choices?: Record<string, string>; builtinOverrides?: string[] };

    /** Packs. `expectedRevision` is the pack's own. */
    import_official_pack: { packId: string; locale: "zh-CN" | "en-US"; expectedRevision: number };
    import_pack: PastedPack;
    /** Not during a match. */
    update_pack: { deckId: string } & PastedPack;
    import_creator_pack: { packId: string; items: Pack[] };

    /** Lessons about champions. */
    set_teaching_card_enabled: LessonAt & { enabled: boolean };
    set_teaching_card_book: LessonAt & { championBook: ChampionBook };
    /** One line for each branch, in their order; without `spoken` it is shown only. */
    edit_teaching_card: LessonAt & {
        championBook: ChampionBook;
        lines: { id: string; subtitle: string; spoken: string | null }[];
    };
    delete_teaching_card: LessonAt;
    /** A champion, or "general". */
    set_champion_book_enabled: { bookId: string; enabled: boolean };
    set_builtin_teaching_enabled: { cardId: string; enabled: boolean };

    /** After a match: keeps what was made for it alone. */
    batch_save: { ids: string[]; sessionId: string; deckId: DeckId };
    remove_failed: { sessionId: string; failedId: string };
}
type Change = keyof Changes;

interface SavedOfBatch {
    id: string;
    status: "saved" | "already_saved" | "failed";
    /** In the player's language. */
    message?: string;
}

/** Most answers are the next snapshot. */
interface Answers extends Record<Change, Snapshot | { snapshot: Snapshot }> {
    import_official_pack: Snapshot & { importedDeckId: string; alreadyPresent: boolean };
    import_pack: Snapshot & { importedDeckId: string };
    /** `alreadyPresent` is also true for one that is switched off. */
    install_template: { installedRuleId: string; alreadyPresent: boolean; snapshot: Snapshot };
    /** `stopped`: the match's end is over, and what follows wasn't saved. */
    batch_save: { items: SavedOfBatch[]; stopped: boolean; snapshot: Snapshot };
}

/** What can be asked without changing anything. */
interface Questions {
    export_pack: {
        ask: {
            deckId: string;
            metadata?: { locale?: "zh-CN" | "en-US"; name?: string; description?: string };
        };
        answer: { code: string; item: Pack };
    };
    pack_conflicts: {
        /** With a pasted pack (`item` must be there, true with a `code`) also what that would bring. */
        ask: { deckIds: string[] } | { deckIds: string[]; code: string; item: true };
        answer: {
            conflicts: Conflict[];
            conflictChoices: Record<string, string>;
            builtinOverrides: string[];
            /** Of the pasted pack. */
            preview?: {
                pack: Pack;
                /** A creator's plan, whose reminders "import_pack" would replace. */
                replacesDeckId: string | null;
                /** A plan of an older revision, for "update_pack". */
                updatesDeckId: string | null;
            };
        };
    };
    /** How the reminders of a pasted pack would have done in the player's last matches. */
    backtest_pack: { ask: { code: string }; answer: PackTrial | { error: "account_changed" } };
    /** The same of one reminder in one match; its time says for what the reminder should have come. */
    backtest_review_practice: {
        ask: { gameId: string; rule: Rule; anchorTimeMs: number };
        answer: Practice | { error: "account_changed" };
    };
}

/** Why something was refused. Beside these come the two forms that `refusedRule` and `refusedNumber` read. */
export type Refusal =
    /** Something else was first: keep what the player was writing, and show him the new state. */
    | "reminders_changed"
    | "official_pack_revision_changed"
    | "reminder_template_changed"
    /** The library can't be read. Nothing was changed; offer no edits. */
    | "invalid_reminder_library"
    | "reminder_deck_missing"
    | "reminder_source_missing"
    | "reminder_target_duplicate"
    | "creator_pack_read_only"
    | "creator_pack_export_forbidden"
    | "invalid_reminder_deck_name"
    | "invalid_reminder_deck"
    | "invalid_pack_conflict_choice"
    | "invalid_teaching_book"
    /** A reminder that isn't complete, or can't be. */
    | "invalid_reminder"
    | "invalid_reminders"
    | "invalid_conditions"
    | "invalid_condition"
    | "invalid_terms"
    | "rules_too_large"
    /** Reminders that adapt are switched off in the settings. */
    | "multi_reminder_paused"
    /** A pasted code: mistyped, cut off, too long, or of a newer release. Others begin with "invalid_pack_" too. */
    | "invalid_pack_code"
    | "pack_checksum_mismatch"
    | "pack_code_too_large"
    | "pack_too_large"
    | "pack_requires_update"
    | "unsupported_pack_format"
    | "invalid_pack"
    /** A link or a path in a plan that is passed on or taken over. */
    | "unsafe_pack_text"
    | "invalid_pack_source"
    | "pack_update_in_game"
    | "pack_update_not_newer"
    /** Another match has begun. */
    | "reminder_session_expired"
    | "session_game_required";

const ask = <T>(action: string, keys: object = {}) =>
    call<T>("coach_voice_control", { payload: { op: "reminder_library", action, ...keys } });

export const library = source<Snapshot>({
    ask: "coach_voice_control",
    args: { payload: { op: "reminder_library", action: "snapshot" } },
    event: ["tarn:coach-reminder-rules-changed", "tarn:gameflow-phase"], // once a match is over, its reminders can be kept
});

export const question = <Q extends keyof Questions>(action: Q, keys: Questions[Q]["ask"]) =>
    ask<Questions[Q]["answer"]>(action, keys);

let last: Promise<unknown> = Promise.resolve();

/** One after the other: the next one knows what the player has changed just before, else it would be refused. */
const changeSeen = <T extends Snapshot | { snapshot: Snapshot }>(action: string, keysFor: (seen: Snapshot) => object) => {
    const mine = last.then(() => changeNow<T>(action, keysFor));
    last = mine.catch(() => {});
    return mine;
};

const changeNow = async <T extends Snapshot | { snapshot: Snapshot }>(action: string, keysFor: (seen: Snapshot) => object) => {
    const seen = library.known.value;
    if (!seen) throw new Failure("reminders_changed");
    const { revision } = seen.library;
    const expected =
        action === "import_official_pack" ? { expectedLibraryRevision: revision } : { expectedRevision: revision };
    let answer: T | undefined;
    await library.save(seen, async () => {
        answer = await ask<T>(action, { ...keysFor(seen), ...expected });
        return "snapshot" in answer ? answer.snapshot : answer;
    });
    return answer!;
};

/**
 * Changes what `library` shows. Throws a `Failure` whose code is a `Refusal`. What replaces a whole list is made of the
 * library as it is by then.
 */
export const change = <C extends Change>(action: C, keys: Changes[C] | ((now: Library) => Changes[C])) =>
    changeSeen<Answers[C]>(action, ({ library: now }) => (typeof keys === "function" ? keys(now) : keys));

/** The match from whose review a new reminder comes. */
interface ReviewSource {
    ruleId: string;
    gameId: string;
    accountKey: string;
    /** Who is signed in. */
    username: string;
}

/** Replaces the reminders of a plan, or those of none, by what `edit` makes of them. */
export const saveRules = (deckId: string | null, edit: (rules: Rule[]) => Rule[], reviewSource?: ReviewSource) =>
    changeSeen<Snapshot>("save_rules", ({ library: { decks, looseRules }, session, temporaryRules }) => {
        const rules = deckId === null ? looseRules : decks.find(({ id }) => id === deckId)?.rules;
        if (!rules) throw new Failure("reminder_deck_missing");
        return {
            deckId,
            sessionId: session.sessionId,
            // The program takes those of the running match for part of the plan.
            expectedRules: [...rules, ...temporaryRules],
            rules: [...edit(rules), ...temporaryRules],
            ...(reviewSource && { reviewSource }),
        };
    });

/** For a plan that can't be passed on because of one of its reminders: which, from 1, and why. */
export const refusedRule = ({ code }: Failure) => {
    const [, number, reason] = /^pack_rule_(\d+):(.*)$/.exec(code) ?? [];
    return number && reason ? { number: Number(number), reason } : undefined;
};

/** For a number in a condition that is out of its bounds. */
export const refusedNumber = ({ code }: Failure) =>
    code.startsWith("{")
        ? (JSON.parse(code) as { ruleId: string; conditionIndex: number; field: string; min: number; max: number })
        : undefined;
