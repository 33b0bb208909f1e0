import { native } from "../shared/native";
import { keepClear } from "./free_place";
import { commonTo, type Panels, type Rect, seenOf } from "./panels";

// The program must know where the panels are: it cuts the overlay to them where the desktop can't show it transparent.
// Their grips and buttons take the mouse from the game, and nothing else does. Panels carry their name in data-surface.

const session = crypto.randomUUID();
/** Later than that of the page before, whatever the clock says: what an earlier page has told counts no longer. */
const beginEpoch = () => {
    const epoch = Math.max(Date.now(), Number(sessionStorage.getItem("epoch")) + 1);
    sessionStorage.setItem("epoch", `${epoch}`);
    return epoch;
};
const epoch = beginEpoch();
const renewedEachMs = 500; // the program believes a report for 1200

/** Tells one kind of surfaces, and often enough that they still hold. */
class Reporter<Surface> {
    private sequence = 0;
    private taken = ""; // the last report that the program has

    constructor(private readonly command: string) {}

    async report(surfaces: Surface[]) {
        const viewport = [innerWidth, innerHeight];
        const now = JSON.stringify([surfaces, viewport]);
        const renewOnly = now === this.taken;
        const payload = { session, epoch, sequence: ++this.sequence, viewport, surfaces: renewOnly ? [] : surfaces, renewOnly };
        this.taken = now;
        const accepted = await native.invoke<boolean>(this.command, { payload }).catch(() => false);
        // What wasn't taken can't be renewed, so the next report is a whole one.
        if (!accepted && this.taken === now) this.taken = "";
    }
}

const panelReports = new Reporter<{ id: string; rect: Rect; scale: number }>("overlay_report_workspace_surfaces");
const gripReports = new Reporter<{ id: string; rect: Rect; workspace?: string }>("overlay_report_passive_surfaces");
let visible: Panels = new Map();
let hadGrips = false;

const panels = () => [...document.querySelectorAll<HTMLElement>("[data-surface]")];
const rectOf = (element: Element) => seenOf(element.getBoundingClientRect(), innerWidth, innerHeight);
const isThere = ([left, top, right, bottom]: Rect) => left < right && top < bottom;

const panelsNow = (): Panels =>
    new Map(
        panels()
            .map((panel) => [panel.dataset.surface!, rectOf(panel)] as const)
            .filter(([, rect]) => isThere(rect)),
    );

const scaleOf = (id: string) => {
    const panel = panels().find(({ dataset }) => dataset.surface === id);
    return Number(panel?.style.getPropertyValue("--scale")) || 1;
};

/** Of the panels that can be seen: by its grip, a panel is moved. */
const gripsNow = () =>
    panels()
        .filter(({ dataset }) => visible.has(dataset.surface!))
        .flatMap((panel) => {
            const id = panel.dataset.surface!;
            const buttons = [...panel.querySelectorAll("button")].map((button) => ({ id: button.id, rect: rectOf(button) }));
            return [{ id, rect: rectOf(panel.querySelector(".grip")!), workspace: id }, ...buttons];
        })
        .filter(({ rect }) => isThere(rect));

/** What the mouse has done to a button while the window leaves it to the game */
const pass = ({ kind, id, click, delta = 0 }: { kind: string; id: string; click?: boolean; delta?: number }) => {
    const button = document.getElementById(id);
    if (kind === "up" && click) button?.click();
    if (kind === "wheel") button?.dispatchEvent(new WheelEvent("wheel", { deltaY: -delta }));
};

const report = (now: Panels) => {
    visible = now;
    void panelReports.report([...now].map(([id, rect]) => ({ id, rect, scale: scaleOf(id) })));
    const grips = gripsNow();
    if (grips.length || hadGrips) void gripReports.report(grips);
    hadGrips = grips.length > 0;
};

const isVisible = (now: Panels) => JSON.stringify([...now]) === JSON.stringify([...visible]);
const reportChange = (now: Panels) => {
    if (!isVisible(now)) report(now);
};

/** What goes is told before the page is painted without it; what comes, once it has been painted. */
const follow = () => {
    keepClear(panels());
    changes.takeRecords(); // where it has put them is no news, or it would follow itself without end
    const now = panelsNow();
    if (isVisible(now)) return;
    // A panel that the player moves must never be missing, or he loses hold of it.
    if (document.querySelector("[data-moving]")) return report(now);
    reportChange(commonTo(visible, now));
    const arePainted = () => reportChange(commonTo(now, panelsNow()));
    requestAnimationFrame(() => requestAnimationFrame(arePainted));
};

const changes = new MutationObserver(follow);

/** From now on: with every change of the layout, and often enough that the program trusts the last report. */
export const keepReporting = () => {
    new ResizeObserver(follow).observe(document.body);
    changes.observe(document.body, {
        childList: true,
        subtree: true,
        characterData: true,
        attributeFilter: ["style", "class"], // a panel's scale and place, and whether its edge is taken
    });
    // Between matches nothing is there that could run out.
    setInterval(() => (visible.size || hadGrips) && report(visible), renewedEachMs);
    native.listen("tarn:overlay-passive-pointer", pass).catch(reportError);
    follow();
};
