import { useLayoutEffect, useState } from "preact/hooks";
import { call, type Failure, wasCancelled } from "../../shared/call";
import { forgetDraftWindowMoved } from "../../shared/draft_window";
import { ActionRow, Choice, Row, Stepper, Switch, useSetting } from "../../shared/parts";
import { source } from "../../shared/source";
import { currentLocale, type Locale, useTexts } from "../../shared/texts";
import { bringTipsBack } from "../../shared/tips";
import { changeVisuals, type Visuals } from "../../shared/visuals";
import * as texts from "./texts";
import { Version } from "./version";

const Language = () => {
    const t = useTexts(texts);
    const [failure, setFailure] = useState<Failure>();
    // The page changes its language when it hears that the program has.
    const change = (locale: Locale) =>
        call("settings_set_client_locale", { locale }).then(
            () => setFailure(undefined),
            setFailure,
        );
    return (
        <Row group label={t.language} failed={failure}>
            <Choice label={t.language} value={currentLocale()} options={{ "zh-CN": "中文", "en-US": "English" }} change={change} />
        </Row>
    );
};

interface DisplayScale {
    userScalePercent: number;
    actualScalePercent: number;
    autoFitted: boolean;
}
const displayScale = source<DisplayScale>({ ask: "window_get_display_scale", everyones: true });

const Scale = () => {
    const t = useTexts(texts);
    const { value, failedAt, save } = useSetting(displayScale);
    useLayoutEffect(() => {
        // The tray's menu changes it, too, and so does a smaller screen. A window that fills its screen can't grow: then
        // only the player comes back from the menu.
        const occasions = ["resize", "focus"];
        for (const each of occasions) addEventListener(each, displayScale.again);
        return () => occasions.forEach((each) => removeEventListener(each, displayScale.again));
    }, []);
    if (!value) return null;
    const change = (userScalePercent: number) =>
        save({ ...value, userScalePercent, autoFitted: false }, () => call("window_set_display_scale", { userScalePercent }));
    const note = value.autoFitted ? t.scaleFitted(value.actualScalePercent) : undefined;
    return (
        <Row group label={t.scale} note={note} failed={failedAt()}>
            <Stepper value={value.userScalePercent} step={10} from={50} to={200} change={change} />
        </Row>
    );
};

const launchOnStartup = source<boolean | null>({ ask: "settings_get_launch_on_startup", everyones: true });

const Startup = () => {
    const t = useTexts(texts);
    const { value, failedAt, save } = useSetting(launchOnStartup);
    if (typeof value !== "boolean") return null; // not known
    return (
        <Row label={t.startup} failed={failedAt()}>
            <Switch on={value} change={(enabled) => save(enabled, () => call("settings_set_launch_on_startup", { enabled }))} />
        </Row>
    );
};

/** Panels that the player has hidden stay hidden: only their places and sizes are as at first again. */
const putWindowsBack = async () => {
    await call("overlay_reset_main_window_bounds");
    forgetDraftWindowMoved();
    await call("build_overlay_update_preferences", { payload: { offsetX: 0, offsetY: 0, scale: 1 } });
    const { overlaySurfaceVisuals = {} } = await call<Visuals>("settings_get_visuals");
    const asAtFirst = Object.keys(overlaySurfaceVisuals).map((panel) => [panel, { x: null, y: null, scale: null }]);
    await changeVisuals({ overlaySurfaceVisuals: Object.fromEntries(asAtFirst) });
};

const Windows = () => {
    const t = useTexts(texts);
    const putBack = () => putWindowsBack().then(() => t.windowsAreBack);
    return <ActionRow label={t.windows} note={t.windowsNote} action={{ text: t.putBack, do: putBack }} />;
};

const Tips = () => {
    const t = useTexts(texts);
    return <ActionRow label={t.tips} note={t.tipsNote} action={{ text: t.showAgain, do: () => bringTipsBack().then(() => t.tipsAreBack) }} />;
};

const saveLogs = () =>
    call<{ path: string }>("runtime_export_client_logs").catch((failure: Failure) => {
        if (!wasCancelled(failure)) throw failure;
        return undefined;
    });

const Logs = () => {
    const t = useTexts(texts);
    const save = () => saveLogs().then((saved) => saved && t.logsAreIn(saved.path));
    return <ActionRow label={t.logs} note={t.logsNote} action={{ text: t.save, do: save }} errors={t.errors} />;
};

export default () => (
    <>
        <Language />
        <Scale />
        <Startup />
        <Windows />
        <Tips />
        <Version />
        <Logs />
    </>
);
