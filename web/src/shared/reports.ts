import { native } from "./native";
import { addressNow } from "./router";

// What goes wrong on a page, for those who mend it. Only the main window and the main overlay may tell.

/** A report that fails is dropped, or reports would breed reports. */
export const tellSupport = (kind: string, what: Record<string, unknown>) => {
    const payload = { kind, route: addressNow(), ...what };
    native.invoke("runtime_report_renderer_diagnostic", { payload }).catch(() => {});
};

const described = (error: unknown) => ({ message: String(error), stack: error instanceof Error ? error.stack : "" });

let isFollowed = false;

/** For who catches a fault while it is drawn. Elsewhere than in those two windows it is an error like others. */
export const reportBrokenPart = (error: unknown, componentStack = "") =>
    isFollowed ? tellSupport("react_error_boundary", { ...described(error), componentStack }) : reportError(error);

const beatMs = 1000;
const standstillMs = 2000;

/** While nobody sees the page its timers may well wait. */
const followStandstills = () => {
    let beat = 0;
    const watch = () => {
        clearInterval(beat);
        if (document.hidden) return;
        let last = performance.now();
        beat = window.setInterval(() => {
            const now = performance.now();
            const late = now - last - beatMs;
            last = now;
            if (late >= standstillMs) tellSupport("renderer_event_loop_stall", { durationMs: Math.round(late) });
        }, beatMs);
    };
    document.addEventListener("visibilitychange", watch);
    watch();
};

/** From now on, all that nobody catches is told. */
export const followErrors = () => {
    isFollowed = true;
    addEventListener("error", ({ message, error, filename, lineno: line, colno: column }) =>
        tellSupport("window_error", { message, stack: described(error).stack, filename, line, column }),
    );
    addEventListener("unhandledrejection", ({ reason }) => tellSupport("unhandled_rejection", described(reason)));
    followStandstills();
};
