import { call } from "../../shared/call";
import { type CompanionWindow, companionWindow } from "../../shared/companion";
import { wordsFor } from "../../shared/errors";
import { ActionRow, Choice, Row, Switch, useSetting } from "../../shared/parts";
import { useTexts } from "../../shared/texts";
import { LookChoice } from "./look_choice";
import * as texts from "./texts";

const stateAfter = async (command: string, args?: Record<string, unknown>) => {
    await call(command, args);
    return call<CompanionWindow>("companion_get_native_window_state");
};

export default () => {
    const t = useTexts(texts);
    const { value, failedAt, save } = useSetting(companionWindow);
    if (!value?.enabled) return null;
    const reasonAt = (row: "shown" | "size") => {
        const failure = failedAt(row);
        return failure && wordsFor(failure, t.errors);
    };
    const show = (visible: boolean) =>
        void save({ ...value, visible }, () => stateAfter(visible ? "companion_open_native_window" : "companion_close_native_window"), "shown");
    const resize = (mode: CompanionWindow["anchorPresentation"]["mode"]) =>
        void save({ ...value, anchorPresentation: { mode } }, () => stateAfter("companion_set_anchor_presentation_mode", { mode }), "size");
    const bringBack = async () => {
        await call("companion_reset_native_window_bounds");
        void companionWindow.again();
        return t.isBack;
    };
    return (
        <>
            <Row label={t.shown} note={t.shownNote} failed={reasonAt("shown")}>
                <Switch on={value.visible} change={show} />
            </Row>
            {value.visible && (
                <Row group label={t.size} failed={reasonAt("size")}>
                    <Choice label={t.size} options={t.sizes} value={value.anchorPresentation.mode} change={resize} />
                </Row>
            )}
            <ActionRow label={t.corner} note={t.cornerNote} action={{ text: t.bringBack, do: bringBack }} errors={t.errors} />
            <LookChoice />
        </>
    );
};
