import { useLayoutEffect, useRef } from "preact/hooks";
import { call } from "../shared/call";
import { type Runtime, tell } from "./runtime";

type Panel = "input_panel" | "menu_panel" | "blocking_panel";

const setPanel = (key: Panel, visible: boolean, focusable: boolean, reason: string) =>
    call("companion_shell_set_panel_visible", { key, visible, focusable, reason });

export const showPanel = (key: Panel, visible = true) => setPanel(key, visible, true, visible ? "player_opens" : "player_closes");

export const isPlaying = async () => (await call<Runtime>("companion_session_get_state")).presence.inGame;

/** The game gets the keyboard back as soon as he has said what he wants, and the text box stays until he has read it. */
export const playOn = async () => {
    if (!(await isPlaying())) return;
    await setPanel("input_panel", true, false, "player_plays_on");
    await tell("tarn:companion-plays-on", true); // only now: the text box that is told may close, and nothing opens it again
};

/** The text box, for what it says. In a match the game keeps the keyboard. */
export const openToRead = async () => void ((await isPlaying()) ? await playOn() : await showPanel("input_panel"));

/** The text box, if it is open. */
export const openTextBox = async () => {
    const { windowShell } = await call<Runtime>("companion_session_get_state");
    return windowShell.surfaces.find(({ key, visible }) => key === "input_panel" && visible);
};

/** Has the window made as high as what it shows. */
export const useFit = (fit: (height: number) => Promise<unknown>) => {
    const fitted = useRef(0);
    useLayoutEffect(() => {
        const { offsetHeight = 0 } = document.querySelector<HTMLElement>(".panel") ?? {};
        if (!offsetHeight || offsetHeight === fitted.current) return;
        fitted.current = offsetHeight;
        void fit(offsetHeight).catch(reportError);
    });
};
