import { isPainted } from "./painted";

const strips = 14;
const rowsEach = 3;
const columns = 64;
const mostRegions = 24;

interface Region {
    id: string;
    kind: "figure";
    x: number;
    y: number;
    width: number;
    height: number;
}

const isDrawn = (x: number, y: number) => {
    const hit = document.elementFromPoint(x, y);
    return hit instanceof HTMLImageElement ? isPainted(hit, x, y) : (hit?.matches(".figure *, .panel, .panel *") ?? false);
};

/** Where something is drawn between `top` and `bottom`, from left to right. */
const runsIn = (top: number, height: number) => {
    const step = innerWidth / columns;
    const runs: { from: number; to: number }[] = [];
    for (let column = 0; column < columns; column++) {
        const x = column * step;
        const hit = Array.from({ length: rowsEach }, (_, row) => top + ((row + 0.5) * height) / rowsEach).some((y) => isDrawn(x + step / 2, y));
        if (!hit) continue;
        const last = runs.at(-1);
        if (last && last.to === x) last.to = x + step;
        else runs.push({ from: x, to: x + step });
    }
    return runs;
};

/** The figure's outline in as many rectangles as the program takes. */
export const drawnRegions = (): Region[] => {
    const height = innerHeight / strips;
    const found = Array.from({ length: strips }, (_, strip) => ({ y: strip * height, runs: runsIn(strip * height, height) })).filter(({ runs }) => runs.length);
    const isFine = found.reduce((count, { runs }) => count + runs.length, 0) <= mostRegions;
    return found
        .flatMap(({ y, runs }) => (isFine ? runs : [{ from: runs[0]!.from, to: runs.at(-1)!.to }]).map(({ from, to }) => ({ y, from, to })))
        .map(({ y, from, to }, index) => ({ id: `figure-${index}`, kind: "figure", x: from, y, width: to - from, height }));
};
