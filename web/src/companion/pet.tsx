import { useLayoutEffect, useRef, useState } from "preact/hooks";
import { call } from "../shared/call";
import { useEvent } from "../shared/hooks";
import { Figure, type Posture, temperOf } from "./figure";
import { drawnRegions } from "./regions";

const largestSmall = 65;
const isLarge = () => innerWidth > largestSmall || innerHeight > largestSmall;

/** The program makes the window larger and smaller; it is drawn to fit. */
const useIsLarge = () => {
    const [large, setLarge] = useState(isLarge);
    useLayoutEffect(() => {
        const fit = () => setLarge(isLarge());
        addEventListener("resize", fit);
        return () => removeEventListener("resize", fit);
    }, []);
    return large;
};

const reportRegions = () => call("companion_update_interactive_regions", { payload: { regions: drawnRegions(), reason: "figure_drawn" } });

/** Whenever the window is shown, it takes all clicks at first. */
const letClicksPast = async () => {
    const { regionHitTestGate } = await call<{ regionHitTestGate: string }>("companion_get_native_window_state");
    if (regionHitTestGate) await call("companion_set_pointer_policy", { regionHitTest: true });
};

/** Tells the program where the figure is, so that the rest of the window can be left out. */
const useRegions = (...drawn: unknown[]) => {
    useLayoutEffect(() => void reportRegions().catch(reportError), drawn);
    useLayoutEffect(() => {
        const appear = () => {
            if (!document.hidden) void reportRegions().then(letClicksPast).catch(reportError);
        };
        appear();
        document.addEventListener("visibilitychange", appear);
        return () => document.removeEventListener("visibilitychange", appear);
    }, []);
};

const blinkMs = 130;
const betweenBlinks = () => 3500 + Math.random() * 5500;

/** Now and then, and nothing is drawn in between. */
const useBlinking = () => {
    const [blinks, setBlinks] = useState(false);
    useLayoutEffect(() => {
        const timer = setTimeout(() => setBlinks(!blinks && !document.hidden), blinks ? blinkMs : betweenBlinks());
        return () => clearTimeout(timer);
    });
    return blinks;
};

const dragFrom = 4;

/** Moves the window once the pressed pointer has left its place. */
const useDrag = () => {
    const pressed = useRef<{ x: number; y: number } | null>(null);
    const forget = () => {
        pressed.current = null;
    };
    return {
        onPointerDown: ({ button, screenX: x, screenY: y }: PointerEvent) => {
            pressed.current = button === 0 ? { x, y } : null;
        },
        onPointerMove: ({ screenX, screenY }: PointerEvent) => {
            const from = pressed.current;
            if (!from || Math.hypot(screenX - from.x, screenY - from.y) < dragFrom) return;
            forget();
            void call("companion_start_native_window_drag").then(reportRegions).catch(reportError);
        },
        onPointerUp: forget,
    };
};

export const Pet = ({ first }: { first: ReturnType<typeof temperOf> }) => {
    const [temper, setTemper] = useState(first);
    const posture: Posture = "rest";
    const large = useIsLarge();
    const blinks = useBlinking();
    useEvent<{ persona: string }>("tarn:companion-native-persona", ({ persona }) => setTemper(temperOf(persona)));
    useRegions(temper, posture, large);
    return (
        <div class="pet" {...useDrag()} onContextMenu={(event) => event.preventDefault()}>
            <Figure temper={temper} posture={posture} large={large} blinks={blinks} />
        </div>
    );
};
