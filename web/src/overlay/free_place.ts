import type { Rect } from "./panels";

const gap = 8;
const lowest = 0.58; // of the game's height; below it are its map and abilities

const meet = (one: Rect, other: Rect) => one[0] < other[2] && other[0] < one[2] && one[1] < other[3] && other[1] < one[3];
const moved = ([left, top, right, bottom]: Rect, x: number, y: number): Rect => [left + x, top + y, right + x, bottom + y];

/** How far a panel has to go from where it belongs so that it covers none of the others: down, or else towards the middle. */
export const wayAround = (panel: Rect, others: readonly Rect[], [width, height]: readonly [number, number]): [x: number, y: number] => {
    const inTheWay = (x: number, y: number) => others.find((other) => meet(moved(panel, x, y), other));
    let [down, aside] = [0, 0];
    for (let other = inTheWay(0, 0); other; other = inTheWay(0, down)) down = other[3] + gap - panel[1];
    if (panel[3] + down <= lowest * height) return [0, down];
    const isRight = panel[0] + panel[2] > width;
    for (let other = inTheWay(0, 0); other; other = inTheWay(aside, 0)) aside = isRight ? other[0] - gap - panel[2] : other[2] + gap - panel[0];
    return [aside, 0];
};

const ways = new WeakMap<HTMLElement, [x: number, y: number]>();

/** What the player has put somewhere stays there, and what comes later may not hide below it. */
export const keepClear = (panels: HTMLElement[]) => {
    const isPut = ({ style }: HTMLElement) => style.left !== "" || style.top !== "";
    const rectOf = (panel: HTMLElement): Rect => {
        const { left, top, right, bottom } = panel.getBoundingClientRect();
        return [left, top, right, bottom];
    };
    const taken = panels.filter((panel) => isPut(panel) && !("moving" in panel.dataset)).map(rectOf);
    const others = panels
        .filter((panel) => !isPut(panel))
        .map((panel) => {
            const [x, y] = ways.get(panel) ?? [0, 0];
            return { panel, rect: moved(rectOf(panel), -x, -y) };
        });
    for (const { panel, rect } of others.sort((one, other) => one.rect[1] - other.rect[1])) {
        const way = taken.length && rect[0] < rect[2] ? wayAround(rect, taken, [innerWidth, innerHeight]) : ([0, 0] as [number, number]);
        ways.set(panel, way);
        const translate = way[0] || way[1] ? `${way[0]}px ${way[1]}px` : "";
        if (panel.style.translate !== translate) panel.style.translate = translate;
        if (taken.length) taken.push(moved(rect, ...way));
    }
};
