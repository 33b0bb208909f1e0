import { useLayoutEffect, useState } from "preact/hooks";
import { call } from "../shared/call";
import { drawnRegions } from "./regions";

const largestSmall = 65;
const isLarge = () => innerWidth > largestSmall || innerHeight > largestSmall;

/** The program makes the window larger and smaller; it is drawn to fit. */
export const useIsLarge = () => {
    const [large, setLarge] = useState(isLarge);
    useLayoutEffect(() => {
        const fit = () => setLarge(isLarge());
        addEventListener("resize", fit);
        return () => removeEventListener("resize", fit);
    }, []);
    return large;
};

export const setLarge = (large: boolean) =>
    call("companion_set_anchor_presentation_mode", { mode: large ? "character" : "compact", reason: "figure" });

const reportRegions = () => call("companion_update_interactive_regions", { payload: { regions: drawnRegions(), reason: "figure_drawn" } });

/** Whenever the window is shown, it takes all clicks at first. */
const letClicksPast = async () => {
    const { regionHitTestGate } = await call<{ regionHitTestGate: string }>("companion_get_native_window_state");
    if (regionHitTestGate) await call("companion_set_pointer_policy", { regionHitTest: true });
};

/** Tells the program where something is drawn, so that the rest of the window can be left out. */
export const useRegions = (...drawn: unknown[]) => {
    const report = () => void reportRegions().catch(reportError);
    useLayoutEffect(report, drawn);
    useLayoutEffect(() => {
        addEventListener("resize", report); // it also grows with the interface
        return () => removeEventListener("resize", report);
    }, []);
    useLayoutEffect(() => {
        const appear = () => {
            if (!document.hidden) void reportRegions().then(letClicksPast).catch(reportError);
        };
        appear();
        document.addEventListener("visibilitychange", appear);
        return () => document.removeEventListener("visibilitychange", appear);
    }, []);
};

/** While it moves, the window takes the pointer everywhere. */
export const drag = () => call("companion_start_native_window_drag").then(reportRegions);

const blinkMs = 130;
const betweenBlinks = () => 3500 + Math.random() * 5500;

/** Now and then, and nothing is drawn in between. */
export const useBlinking = () => {
    const [blinks, setBlinks] = useState(false);
    useLayoutEffect(() => {
        const timer = setTimeout(() => setBlinks(!blinks && !document.hidden), blinks ? blinkMs : betweenBlinks());
        return () => clearTimeout(timer);
    });
    return blinks;
};
