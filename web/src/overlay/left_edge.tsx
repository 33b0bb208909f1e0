import type { ComponentChildren } from "preact";
import { useLayoutEffect, useRef } from "preact/hooks";

const lowest = 0.42; // of the game's height; below it the player watches his champion and the map

/** Of the panels that stand where they belong, the lights and the first text always stay. */
const makeRoom = (edge: HTMLElement) => {
    const panels = [...edge.querySelectorAll<HTMLElement>("[data-surface]:not(.lights)")].filter(({ style }) => !style.left && !style.top);
    for (const panel of panels) panel.style.display = "";
    const fromTop = panels.sort((one, other) => one.offsetTop - other.offsetTop);
    for (const panel of fromTop.slice(1)) if (panel.getBoundingClientRect().bottom > lowest * innerHeight) panel.style.display = "none";
};

/**
 * Has room for seven lines: what comes lower waits until those above are shorter. Beside the game's scoreboard, both teams'
 * gold stands here, and the panels yield to it.
 */
export const LeftEdge = ({ yields, children }: { yields: boolean; children: ComponentChildren }) => {
    const edge = useRef<HTMLDivElement>(null);
    useLayoutEffect(() => {
        const fit = () => makeRoom(edge.current!);
        const changes = new MutationObserver(fit);
        changes.observe(edge.current!, { childList: true, subtree: true, characterData: true, attributeFilter: ["data-moving"] });
        addEventListener("resize", fit);
        fit();
        return () => {
            changes.disconnect();
            removeEventListener("resize", fit);
        };
    }, []);
    return (
        <div class={yields ? "left-edge yields" : "left-edge"} ref={edge}>
            {children}
        </div>
    );
};
