import { native } from "../shared/native";
import { panelVisuals, visuals } from "../shared/visuals";
import { commonTo, type Panels } from "./panels";

// The program must know where the panels are: it cuts the overlay to them where the desktop can't show it transparent,
// and it lets the pointer reach what can be clicked. Panels carry their name in data-surface.

const session = crypto.randomUUID();
const epoch = Date.now(); // what an earlier page has told counts no longer
let sequence = 0;
let visible: Panels = new Map();
let taken = ""; // the last report that the program has

const scaleOf = (panel: string) => (visuals.known.value ? panelVisuals(visuals.known.value, panel).scale : 1);

const panelsNow = (): Panels =>
    new Map(
        [...document.querySelectorAll<HTMLElement>("[data-surface]")]
            .map((panel) => [panel.dataset.surface!, panel.getBoundingClientRect()] as const)
            .filter(([, { width, height }]) => width > 0 && height > 0)
            .map(([id, { left, top, right, bottom }]) => [id, [left, top, right, bottom]]),
    );

const report = async (panels: Panels) => {
    visible = panels;
    const viewport = [innerWidth, innerHeight];
    const now = JSON.stringify([[...panels], viewport]);
    const renewOnly = now === taken;
    const surfaces = renewOnly ? [] : [...panels].map(([id, rect]) => ({ id, rect, scale: scaleOf(id) }));
    const payload = { session, epoch, sequence: ++sequence, viewport, surfaces, renewOnly };
    taken = now;
    const accepted = await native.invoke<boolean>("overlay_report_workspace_surfaces", { payload }).catch(() => false);
    // What wasn't taken can't be renewed, so the next report is a whole one.
    if (!accepted && taken === now) taken = "";
};

const isVisible = (panels: Panels) => JSON.stringify([...panels]) === JSON.stringify([...visible]);
const reportChange = (panels: Panels) => {
    if (!isVisible(panels)) void report(panels);
};

/** What goes is told before the page is painted without it; what comes, once it has been painted. */
const follow = () => {
    const panels = panelsNow();
    if (isVisible(panels)) return;
    reportChange(commonTo(visible, panels));
    const arePainted = () => reportChange(commonTo(panels, panelsNow()));
    requestAnimationFrame(() => requestAnimationFrame(arePainted));
};

/** From now on: with every change of the layout, and often enough that the program trusts the last report. */
export const keepReporting = () => {
    new ResizeObserver(follow).observe(document.body);
    new MutationObserver(follow).observe(document.body, {
        childList: true,
        subtree: true,
        characterData: true,
        attributeFilter: ["style"], // a panel's scale
    });
    setInterval(() => void report(visible), 1000);
    follow();
};
