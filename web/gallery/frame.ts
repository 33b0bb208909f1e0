import "./program";

// The sample's page begins with the made-up program alone: the pages' own modules look for it when they are loaded.

const errors: string[] = [];
addEventListener("error", ({ message }) => errors.push(message));
addEventListener("unhandledrejection", ({ reason }) => errors.push(String(reason)));

// The page's own stylesheet comes first: what its parts bring along goes before it.
const styles = {
    main: () => import("../src/main/main.css"),
    overlay: () => import("../src/overlay/overlay.css"),
    economy: () => import("../src/economy/economy.css"),
    lanes: () => import("../src/lanes/lanes.css"),
    mayhem: () => import("../src/mayhem/mayhem.css"),
    postgame: () => import("../src/postgame/card.css"),
    pool: () => import("../src/pool/pool.css"),
    companion: () => import("../src/companion/companion.css"),
    build_plan: () => import("../src/build_plan/build_plan.css"),
    minimap: () => import("../src/minimap/minimap.css"),
};
const style = (new URLSearchParams(location.search).get("style") ?? "main") as keyof typeof styles;

const drawn = styles[style]().then(() => import("./draw")).then(async ({ draw, sample }) => {
    await draw();
    const expected = errors.findIndex((message) => sample.error && message.includes(sample.error));
    if (expected >= 0) errors.splice(expected, 1);
});

Object.assign(window, { sample: { drawn, errors } });
