import "./shortcuts.css";
import { Fragment } from "preact";
import { useLayoutEffect, useState } from "preact/hooks";
import { useMoment } from "../../main/moment";
import { call, type Failure } from "../../shared/call";
import { companionWindow } from "../../shared/companion";
import { wordsFor } from "../../shared/errors";
import { Row, Switch, useSetting } from "../../shared/parts";
import { shortcuts } from "../../shared/shortcuts";
import { source, useSource } from "../../shared/source";
import { useTexts } from "../../shared/texts";
import { roomsOffered } from "../share/offered";
import { keysOf } from "./keys";
import { learn } from "./learning";
import * as texts from "./texts";

const always = ["toggle", "hideCurrentGuidance", "skipCoachVoiceLine", "mouseMode", "tabHold", "toggleSmoothMode", "refresh"];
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

const mouse = source<{ ignored: boolean }>({ ask: "overlay_get_mouse_policy", every: 1000, everyones: true });

const ClicksGoThrough = () => {
    const t = useTexts(texts);
    const { value, failedAt, save } = useSetting(mouse);
    if (!value) return null;
    const change = (ignored: boolean) => void save({ ignored }, () => call("overlay_set_mouse_policy", { ignored }));
    return (
        <Row label={t.through} note={t.throughNote} failed={failedAt()}>
            <Switch on={value.ignored} change={change} />
        </Row>
    );
};

/** What the key switches, too. In a match it stays as it is: the overlay would take the game's clicks. */
const MouseMode = () => (useMoment() === "draft" ? <ClicksGoThrough /> : null);

export default () => {
    const { value } = useSource(shortcuts);
    const hasCompanion = useSource(companionWindow).value?.enabled;
    const hasRooms = useSource(roomsOffered).value;
    if (!value) return null;
    const absent = [...(hasRooms === false ? ofRooms : []), ...(hasCompanion === false ? ofCompanion : [])];
    const free = Object.keys(value).filter((action) => value[action]!.idle || absent.includes(action));
    const shown = [...always, ...(hasRooms ? ofRooms : []), ...(hasCompanion ? ofCompanion : [])];
    return shown.map((action) => (
        <Fragment key={action}>
            <Shortcut action={action} combination={value[action]!.combo} free={free} />
            {action === "mouseMode" && <MouseMode />}
        </Fragment>
    ));
};
