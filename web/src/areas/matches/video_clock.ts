import type { Film, ShownStretch } from "./minutes";

const piecesOf = (stretches: readonly ShownStretch[]) => stretches.flatMap(({ clockSegments }) => clockSegments);

/** The first second of the match that a film is known to show */
export const beginOf = (film: Film | undefined) => piecesOf(film?.alignedWindows ?? [])[0]?.startSec;

/** Where the video shows a second of the match, or what comes next; undefined if nothing does. */
export const videoTimeOf = (stretches: readonly ShownStretch[], second: number) => {
    const piece = piecesOf(stretches).find(({ endSec }) => endSec > second);
    if (!piece) return undefined;
    const { startSec, endSec, mediaStartSec, mediaEndSec } = piece;
    return mediaStartSec + ((mediaEndSec - mediaStartSec) * Math.max(0, second - startSec)) / (endSec - startSec);
};

/** The film that shows a second of the match, and where; or what comes next. */
export const placeIn = (films: readonly Film[], second: number) => {
    for (const film of films) {
        const place = videoTimeOf(film.alignedWindows, second);
        if (place !== undefined) return { film, second: place };
    }
    return undefined;
};

/** The same within that second's minute, or its part that was filmed; undefined if none of it was. */
export const placeInMinute = (films: readonly Film[], second: number) => {
    const minute = 60 * Math.floor(second / 60);
    const places = [second, minute].map((from) => placeIn(films, from));
    return places.find((place) => place && (matchTimeOf(place.film.alignedWindows, place.second) ?? Infinity) < minute + 60);
};

/** The film of which nobody knows what it shows when: any minute may be in it. */
export const filmWithoutClock = (films: readonly Film[]) => films.find(({ alignedWindows }) => !piecesOf(alignedWindows).length);

/** Which second of the match the video shows there; undefined if nobody knows. */
export const matchTimeOf = (stretches: readonly ShownStretch[], videoTime: number) => {
    const piece = piecesOf(stretches).find(({ mediaStartSec, mediaEndSec }) => mediaStartSec <= videoTime && videoTime < mediaEndSec);
    if (!piece) return undefined;
    const { startSec, endSec, mediaStartSec, mediaEndSec } = piece;
    return startSec + ((endSec - startSec) * (videoTime - mediaStartSec)) / (mediaEndSec - mediaStartSec);
};
