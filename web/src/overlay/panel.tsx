import { type ComponentChildren, createContext } from "preact";
import { useContext, useLayoutEffect, useState } from "preact/hooks";
import { steadyNow } from "../shared/clock";
import { useEnd, useEvent } from "../shared/hooks";
import { useSource } from "../shared/source";
import { useTexts } from "../shared/texts";
import { panelVisuals, type PanelVisuals, visuals } from "../shared/visuals";
import type { PanelMotion } from "./contract";
import { placeOf } from "./place";
import { texts } from "./texts";

/** Where the player is moving the panel to. After the release it stays there until the settings say so too. */
const useMotion = (id: string, settled: unknown) => {
    const [motion, setMotion] = useState<PanelMotion | null>(null);
    useEvent<PanelMotion>("tarn:overlay-layout-motion", (change) => {
        if (change.id === id) setMotion(change.x === undefined ? null : change);
    });
    useLayoutEffect(() => setMotion((now) => (now?.clear ? null : now)), [JSON.stringify(settled)]);
    return motion;
};

const hintMs = 8_000;

/** Once, as the player first takes hold of a panel's grip: what he can do with it. */
const useGripHint = (id: string) => {
    const t = useTexts(texts);
    const [until, setUntil] = useState<number>();
    useEvent<{ kind: string; id: string }>("tarn:overlay-passive-pointer", ({ kind, id: touched }) => {
        if (kind !== "down" || touched !== id) return;
        if (localStorage.getItem("grips are known")) return setUntil(undefined);
        localStorage.setItem("grips are known", "yes");
        setUntil(steadyNow() + hintMs);
    });
    useEnd(until, () => setUntil(undefined));
    return until !== undefined && t.grip;
};

/** The hint hangs below for a while, where there is room for it: the panel doesn't move for it. */
const putAt = (panel: HTMLElement, put: PanelVisuals) => {
    const hint = panel.querySelector<HTMLElement>(":scope > .hint");
    if (hint) hint.hidden = false;
    const hangs = hint?.offsetHeight ?? 0;
    Object.assign(panel.style, placeOf(put, { offsetWidth: panel.offsetWidth, offsetHeight: panel.offsetHeight - hangs }));
    if (hint) hint.hidden = panel.getBoundingClientRect().bottom > innerHeight;
};

/** Whether the player has folded the overlay. These panels stay. */
export const Folded = createContext(false);
const small = new Set(["status-light", "coach-timers", "lane-return-timers", "objective-timers", "flash-timers"]);

/**
 * A panel of the overlay: only if the player wants it, as large as he does, and where he has put it. A part of one may stand
 * `at` a place of its own, where he can't move it. The program knows each under another name, of its own list: there the part
 * goes by that of a `surface` that isn't shown in the same match.
 */
export const Panel = (props: {
    id: string;
    class: string;
    list?: boolean;
    role?: "status";
    surface?: string;
    at?: PanelVisuals;
    children: ComponentChildren;
}) => {
    const { value, failure } = useSource(visuals, (all) => panelVisuals(all, props.id));
    const motion = useMotion(props.id, value);
    const { visible, ...settled } = value ?? { visible: failure !== undefined, scale: 1 };
    const hint = useGripHint(props.id);
    const isFolded = useContext(Folded) && !small.has(props.id);
    if (!visible || isFolded) return null;

    const put: PanelVisuals = props.at ? { scale: settled.scale, ...props.at } : (motion ?? settled);
    const place = (panel: HTMLElement | null) => {
        if (!panel) return;
        panel.style.setProperty("--scale", `${put.scale ?? 1}`);
        const follow = () => putAt(panel, put);
        follow();
        const size = new ResizeObserver(follow);
        size.observe(panel);
        return () => size.disconnect();
    };
    const Tag = props.list ? "ul" : "p";
    return (
        <Tag class={props.class} data-surface={props.surface ?? props.id} data-moving={motion && !motion.clear ? "" : undefined} role={props.role} ref={place}>
            <i class="grip" />
            {props.children}
            {hint && (props.list ? <li class="hint">{hint}</li> : <small class="hint">{hint}</small>)}
        </Tag>
    );
};
