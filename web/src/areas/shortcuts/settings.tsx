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

/** `idle`: nothing answers to it, so that its keys are free to take. */
const shortcuts = source<Record<string, { combo: string; idle: boolean }>>({
    ask: "settings_describe_shortcuts",
    event: "tarn:shortcuts-updated",
    everyones: true,
});

const always = ["toggle", "hideCurrentGuidance", "skipCoachVoiceLine", "mouseMode", "tabHold"];
const ofRooms = ["voiceRoomPushToTalk"];
const ofCompanion = ["companionInvokeChat", "companionViviro", "vedividavAvar"];

interface Report {
    valid: boolean;
    conflicts: { combo: string; shortcutIds: string[] }[];
    invalidShortcutIds: string[];
}

const Keys = ({ names }: { names: string[] }) => names.map((name) => <kbd>{name}</kbd>);

type Change = Record<string, string>;
const inspect = (payload: Change) => call<Report>("settings_inspect_shortcut_conflicts", { payload });

/** `free` are the actions whose keys he may take for this one. */
const Shortcut = ({ action, combination, free }: { action: string; combination: string; free: string[] }) => {
    const t = useTexts(texts);
    const [learning, setLearning] = useState(false);
    const [begun, setBegun] = useState<string[]>([]);
    const [problem, setProblem] = useState<Report | Failure>();

    const change = async (wanted: string) => {
        let payload: Change = { [action]: wanted };
        let report = await inspect(payload);
        const holders = report.conflicts.flatMap(({ shortcutIds }) => shortcutIds).filter((id) => free.includes(id));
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
    const absent = [...(hasRooms === false ? ofRooms : []), ...(hasCompanion === false ? ofCompanion : [])];
    const free = Object.keys(value).filter((action) => value[action]!.idle || absent.includes(action));
    const shown = [...always, ...(hasRooms ? ofRooms : []), ...(hasCompanion ? ofCompanion : [])];
    return shown.map((action) => <Shortcut key={action} action={action} combination={value[action]!.combo} free={free} />);
};
