import { useMemo } from "preact/hooks";

export interface Gestures {
    click: () => void;
    menu: () => void;
    /** The pointer has left the place where it was pressed. */
    drag: () => void;
    /** Pressed for a while in one place, and let go. */
    hold: () => void;
    letGo: (meant: boolean) => void;
}

const dragFrom = 4;
const holdAfterMs = 350;

/** Tells what the player does with the pointer on the figure. */
export const useGestures = (gestures: Gestures) => {
    const latest = useMemo(() => ({ gestures }), []);
    latest.gestures = gestures;
    return useMemo(() => {
        let pressed: { x: number; y: number } | null = null;
        let holds = false;
        let timer: ReturnType<typeof setTimeout> | undefined;
        const end = () => {
            clearTimeout(timer);
            pressed = null;
        };
        const letGo = (meant: boolean) => {
            if (holds) latest.gestures.letGo(meant);
            else if (pressed && meant) latest.gestures.click();
            holds = false;
            end();
        };
        return {
            onPointerDown: (event: PointerEvent & { currentTarget: Element }) => {
                letGo(false);
                if (event.button !== 0) return;
                event.currentTarget.setPointerCapture(event.pointerId); // to hear of the release, wherever it is
                pressed = { x: event.screenX, y: event.screenY };
                timer = setTimeout(() => {
                    holds = true;
                    latest.gestures.hold();
                }, holdAfterMs);
            },
            onPointerMove: ({ screenX, screenY }: PointerEvent) => {
                if (!pressed || holds || Math.hypot(screenX - pressed.x, screenY - pressed.y) < dragFrom) return;
                end();
                latest.gestures.drag();
            },
            onPointerUp: () => letGo(true),
            onPointerCancel: () => letGo(false),
            onContextMenu: (event: Event) => {
                event.preventDefault();
                latest.gestures.menu();
            },
        };
    }, []);
};
