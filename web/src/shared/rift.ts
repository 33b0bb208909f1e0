/** A point of Summoner's Rift in the game's own measure, from the lower left corner */
export interface MapPoint {
    x: number;
    y: number;
}

export const mapSize = 14820;

const share = (length: number) => `${(100 * length) / mapSize}%`;

/** Where a point stands on a square map. */
export const onMap = ({ x, y }: MapPoint) => ({ left: share(x), bottom: share(y) });
