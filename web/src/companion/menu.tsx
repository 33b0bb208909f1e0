import { useLayoutEffect, useState } from "preact/hooks";
import { call } from "../shared/call";
import { useSource } from "../shared/source";
import { MenuList, type Wishes } from "./menu_list";
import { isPlaying, showPanel } from "./panel_window";
import { isAsleep, isQuiet, type Runtime, runtime, tell } from "./runtime";

const wishesIn = (now: Runtime): Wishes => ({
    quiet: isQuiet(now),
    asleep: isAsleep(now),
    above: now.windowShell.fullscreenLayerPolicy.alwaysOnTopDuringBorderlessFullscreen,
    listens: now.audioIngress.listening,
    large: now.windowShell.anchorPresentation.mode === "character",
});

const beQuiet = (muted: boolean) =>
    call("companion_audio_control_apply", { payload: { muted, reason: muted ? "menu_quiet_enabled" : "menu_quiet_disabled" } });

const fulfil: { [Name in keyof Wishes]: (on: boolean) => Promise<unknown> } = {
    quiet: beQuiet,
    asleep: (on) => call("companion_session_route_shortcut", { intent: on ? "sleep" : "wake" }),
    above: (on) =>
        call("companion_shell_set_fullscreen_layer_policy", { alwaysOnTopDuringBorderlessFullscreen: on, reason: "companion_menu" }),
    listens: async (listens) => {
        if (listens) await beQuiet(false); // or it wouldn't hear him
        await tell("tarn:companion-wish", { listens });
    },
    large: (large) => tell("tarn:companion-wish", { large }),
};

export const Menu = () => {
    const { value } = useSource(runtime, wishesIn);
    const [, draw] = useState(0);
    useLayoutEffect(() => {
        const press = ({ key }: KeyboardEvent) => key === "Escape" && void showPanel("menu_panel", false).catch(reportError);
        addEventListener("keydown", press);
        return () => removeEventListener("keydown", press);
    }, []);
    if (!value) return null;
    const change = (wish: Partial<Wishes>) => {
        const [[name, on]] = Object.entries(wish) as [[keyof Wishes, boolean]];
        const fulfilled = fulfil[name](on).catch(reportError).then(runtime.again);
        void isPlaying().then((plays) => plays && showPanel("menu_panel", false)).catch(reportError); // the game needs the keyboard
        void fulfilled.then(() => draw((times) => times + 1)); // a switch that couldn't be moved goes back
    };
    return <MenuList now={value} change={change} hide={() => void tell("tarn:companion-wish", { hide: true }).catch(reportError)} />;
};
