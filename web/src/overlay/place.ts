import type { PanelVisuals } from "../shared/visuals";

/**
 * The left and upper edge of a panel that the player has put somewhere, for its present size. Since then the game may have
 * become larger or smaller, and its own controls with it. So the panel keeps its way, in parts of the game's height, from the
 * edge that it was nearest to, or from the middle. There its upper edge stays where it is when the panel gets more lines, or
 * fewer; only below the middle, where the minimap and the abilities are, it never grows downwards.
 */
export const placeOf = (put: PanelVisuals, panel: { offsetWidth: number; offsetHeight: number }) => {
    const along = (start: number | null | undefined, size: number, sizeThen = 0, roomThen = 0, room: "100vw" | "100vh") => {
        if (typeof start !== "number") return "";
        const inside = (place: string) => `max(0px, min(${place}, ${room} - ${size}px))`;
        const { viewportHeight } = put;
        if (!roomThen || !viewportHeight) return inside(`${start}px`);
        const way = (pixels: number) => `${(100 * pixels) / viewportHeight}vh`;
        const end = roomThen - start - sizeThen;
        const aside = (start - end) / 2;
        const nearest = Math.min(start, end, Math.abs(aside));
        if (nearest === start) return inside(way(start));
        if (nearest === end) return inside(`${room} - ${way(end)} - ${size}px`);
        if (room === "100vw") return inside(`${room} / 2 + ${way(aside)} - ${size / 2}px`);
        const asBefore = `${room} / 2 + ${way(aside - sizeThen / 2)}`;
        return inside(aside > 0 ? `min(${asBefore}, ${room} - ${way(end)} - ${size}px)` : asBefore);
    };
    return {
        left: along(put.x, panel.offsetWidth, put.width, put.viewportWidth, "100vw"),
        top: along(put.y, panel.offsetHeight, put.height, put.viewportHeight, "100vh"),
    };
};
