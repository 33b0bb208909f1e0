import "./shortcuts.css";
import { useLayoutEffect, useState } from "preact/hooks";
import { call, type Failure } from "../../shared/call";
import { companionWindow } from "../../shared/companion";
import { wordsFor } from "../../shared/errors";
import { Row } from "../../shared/parts";
import { source, useSource } from "../../shared/source";
import { useTexts } from "../../shared/texts";
import { roomsOffered } from "../share/offered";
import { keysOf } from "./keys";
import { learn } from "./learning";
import * as texts from "./texts";

type Shortcuts = Partial<Record<string, string>>;

/** What the player has changed; the others are as at first. */
const shortcuts = source<Shortcuts>({
    ask: "settings_get_shortcuts",
    event: "tarn:shortcuts-updated",
    brings: "value",
    everyones: true,
});

/** Those that do something, as they are at first. */
const firstCombinations = {
    toggle: "Home",
    hideCurrentGuidance: "Ctrl+H",
    skipCoachVoiceLine: "Ctrl+Space",
    mouseMode: "Ctrl+Tilde",
    tabHold: "Tab",
};
const roomCombinations = { voiceRoomPushToTalk: "X" };
const companionCombinations = {
    companionInvokeChat: "Alt+B",
    companionViviro: "Ctrl+Alt+M",
    vedividavAvar: "Ctrl+Alt+L",
};

/** No page answers to them any more, and no row shows them. */
const idleActions = [
    "toggleView", "modePrev", "modeNext", "prevPage", "nextPage", "scrollUp", "scrollDown", "dismissCurrentBuild",
    "mayhemConfirmLeft", "mayhemConfirmMiddle", "mayhemConfirmRight", "togglePositionOverlay",
];

interface Report {
    valid: boolean;
    conflicts: { combo: string; shortcutIds: string[] }[];
    invalidShortcutIds: string[];
}

const Keys = ({ names }: { names: string[] }) => names.map((name) => <kbd>{name}</kbd>);

const inspect = (payload: Shortcuts) => call<Report>("settings_inspect_shortcut_conflicts", { payload });

/** `idle` are those whose keys are free to take: they do nothing here. */
const Shortcut = ({ action, combination, idle }: { action: string; combination: string; idle: string[] }) => {
    const t = useTexts(texts);
    const [learning, setLearning] = useState(false);
    const [begun, setBegun] = useState<string[]>([]);
    const [problem, setProblem] = useState<Report | Failure>();

    const change = async (wanted: string) => {
        let payload: Shortcuts = { [action]: wanted };
        let report = await inspect(payload);
        const holders = report.conflicts.flatMap(({ shortcutIds }) => shortcutIds).filter((id) => idle.includes(id));
        if (holders.length) {
            payload = { ...Object.fromEntries(holders.map((id) => [id, ""])), ...payload };
            report = await inspect(payload);
        }
        setProblem(report.valid ? undefined : report);
        if (report.valid) await call("settings_save_shortcuts", { payload });
    };
    useLayoutEffect(() => {
        if (!learning) return;
        setBegun([]);
        setProblem(undefined);
        return learn(action, setBegun, (wanted) => {
            setLearning(false);
            if (wanted) change(wanted).then(shortcuts.again, setProblem);
        });
    }, [learning]);

    const wordsOf = (report: Report) => {
        const named = (ids: string[]) => ids.filter((id) => id !== action).map((id) => t.actions[id] ?? id).join(t.and);
        const [conflict] = report.conflicts;
        if (!conflict) return t.unreadable(named(report.invalidShortcutIds));
        return t.taken(keysOf(conflict.combo, t.keys).join("+"), named(conflict.shortcutIds));
    };
    const keys = keysOf(combination, t.keys);
    const failed = problem && ("code" in problem ? wordsFor(problem) : wordsOf(problem));
    const name = t.actions[action]!;
    return (
        <Row group label={name} note={learning ? t.pressNote : t.notes[action]} failed={failed}>
            <button
                type="button"
                class="shortcut"
                aria-label={t.change(name, keys.join("+") || t.unset)}
                aria-pressed={learning}
                onClick={() => setLearning(!learning)}
            >
                {!learning ? <Keys names={keys} /> : begun.length ? <Keys names={[...keysOf(begun.join("+"), t.keys), "…"]} /> : t.press}
                {!learning && !keys.length && t.unset}
            </button>
        </Row>
    );
};

export default () => {
    const { value } = useSource(shortcuts);
    const hasCompanion = useSource(companionWindow).value?.enabled;
    const hasRooms = useSource(roomsOffered).value;
    if (!value) return null;
    const combinations = { ...firstCombinations, ...(hasRooms && roomCombinations), ...(hasCompanion && companionCombinations) };
    const idle = [...idleActions, ...(hasRooms === false ? Object.keys(roomCombinations) : [])];
    return Object.entries(combinations).map(([action, first]) => (
        <Shortcut key={action} action={action} combination={value[action] ?? first} idle={idle} />
    ));
};
