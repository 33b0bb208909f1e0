import { native } from "../shared/native";

// The program must know where the panels are: it cuts the overlay to them where the desktop can't show it transparent,
// and it lets the pointer reach what can be clicked. Panels carry their name in data-surface.

const session = crypto.randomUUID();
const epoch = Date.now(); // what an earlier page has told counts no longer
let sequence = 0;
let last = "";

const report = (surfaces: object[], renewOnly: boolean) =>
    native.invoke<boolean>("overlay_report_workspace_surfaces", {
        payload: { session, epoch, sequence: ++sequence, viewport: [innerWidth, innerHeight], surfaces, renewOnly },
    });

export const reportSurfaces = () => {
    const surfaces = [...document.querySelectorAll<HTMLElement>("[data-surface]")]
        .map((panel) => ({ id: panel.dataset.surface, rect: panel.getBoundingClientRect() }))
        .filter(({ rect }) => rect.width > 0 && rect.height > 0)
        .map(({ id, rect }) => ({ id, rect: [rect.left, rect.top, rect.right, rect.bottom], scale: 1 }));
    const now = JSON.stringify([surfaces, innerWidth, innerHeight]);
    const renewOnly = now === last;
    last = now;
    // What wasn't taken can't be renewed, so the next report is a whole one.
    report(renewOnly ? [] : surfaces, renewOnly)
        .catch(() => false)
        .then((taken) => {
            if (!taken && last === now) last = "";
        });
};

/** From now on: with every change of the layout, and often enough that the program trusts the last report. */
export const keepReporting = () => {
    const resized = new ResizeObserver(reportSurfaces);
    resized.observe(document.body);
    new MutationObserver(reportSurfaces).observe(document.body, { childList: true, subtree: true });
    document.addEventListener("animationend", reportSurfaces);
    setInterval(reportSurfaces, 1000);
    reportSurfaces();
};
