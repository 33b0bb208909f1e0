import type { PanelVisuals } from "../../shared/visuals";

/** Where the game draws the player's own abilities, as an estimate; in the pixels of the overlay's window. */
export interface OwnSkillHud {
    clientRect: [left: number, top: number, width: number, height: number];
    viewport: [width: number, height: number];
    /** How large the game's controls are: 1 on a screen of 1080 lines */
    referenceScale: number;
}

const aside = 70; // they are left of the middle; on its other side the advice on items may stand
const above = 222;
const gap = 12;

/** The middle of the lower edge of what stands above them. */
export const aboveAbilities = ({ clientRect: [left, top, width, height], viewport: [room], referenceScale: size }: OwnSkillHud, pageWidth: number): PanelVisuals => {
    const zoom = pageWidth / room;
    return { x: zoom * (left + width / 2 - aside * size), y: zoom * (top + height - above * size - gap) };
};
