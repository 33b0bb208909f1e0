import { Failure } from "../shared/call";
import { pointsOf } from "./picture_size";

// Strangers draw looks. What a drawing does after its first moment, nobody can know before he has waited for it, and a
// picture may take more memory than there is. So looks consist of pictures that were drawn once, here.

const mostPoints = 1 << 24;
const sharpness = 2; // for screens with finer points
const large = { width: 300, height: 460 }; // about as large as the figure is shown
const small = { width: 64, height: 64 };

type Bytes = Uint8Array<ArrayBuffer>;

/** As the figure shows it. A drawing may show less where there is little room, so that it has a second one. */
export interface StillPictures {
    usual: Bytes;
    large?: Bytes;
}

const refuse = (code: "look_too_large" | "look_damaged"): never => {
    throw new Failure(code);
};

const load = async (address: string) => {
    const picture = new Image();
    const isWhole = await new Promise<boolean>((done) => {
        picture.onload = () => done(true);
        picture.onerror = () => done(false);
        picture.src = address;
    });
    return isWhole ? picture : refuse("look_damaged");
};

const draw = async (picture: HTMLImageElement, width: number, height: number): Promise<Bytes> => {
    const canvas = Object.assign(document.createElement("canvas"), { width: Math.max(1, Math.round(width)), height: Math.max(1, Math.round(height)) });
    canvas.getContext("2d")!.drawImage(picture, 0, 0, canvas.width, canvas.height);
    const drawn = await new Promise<Blob | null>((done) => canvas.toBlob(done, "image/png"));
    return drawn ? new Uint8Array(await drawn.arrayBuffer()) : refuse("look_damaged");
};

const bytesOf = (base64: string) => {
    try {
        return Uint8Array.from(atob(base64), (letter) => letter.charCodeAt(0));
    } catch {
        return new Uint8Array(); // nor can it be shown
    }
};

/** What a drawing holds of other pictures is decoded with it. */
const checkPicturesIn = (drawing: string) => {
    for (const [, base64] of drawing.matchAll(/data:[^,"']*;base64,([\w+/=\s]+)/gi)) {
        const points = pointsOf(bytesOf(base64!));
        if (points && points > mostPoints) refuse("look_too_large");
    }
};

const drawDrawing = async (data: Bytes): Promise<StillPictures> => {
    const drawing = new DOMParser().parseFromString(new TextDecoder().decode(data), "image/svg+xml");
    const root = drawing.documentElement;
    if (root.localName !== "svg" || drawing.querySelector("parsererror")) refuse("look_damaged");
    // Pieces of a page can be shown, but nobody may read what was drawn with them.
    for (const piece of drawing.querySelectorAll("foreignObject")) piece.remove();
    const [width, height] = ["width", "height"].map((side) => root.getAttribute(side) ?? "");
    if (!root.hasAttribute("viewBox") && parseFloat(width!) && parseFloat(height!) && !`${width}${height}`.includes("%"))
        root.setAttribute("viewBox", `0 0 ${parseFloat(width!)} ${parseFloat(height!)}`);

    const drawnFor = async (room: typeof small) => {
        root.setAttribute("width", `${room.width}`);
        root.setAttribute("height", `${room.height}`);
        const text = new XMLSerializer().serializeToString(drawing);
        checkPicturesIn(text);
        const picture = await load(`data:image/svg+xml,${encodeURIComponent(text)}`);
        return draw(picture, sharpness * room.width, sharpness * room.height);
    };
    return { usual: await drawnFor(small), large: await drawnFor(large) };
};

const drawPicture = async (data: Bytes): Promise<StillPictures> => {
    const points = pointsOf(data) ?? refuse("look_damaged");
    if (points > mostPoints) refuse("look_too_large");
    const address = URL.createObjectURL(new Blob([data]));
    try {
        const picture = await load(address);
        const { naturalWidth: width, naturalHeight: height } = picture;
        const scale = Math.min(1, (sharpness * large.width) / width, (sharpness * large.height) / height);
        return { usual: await draw(picture, width * scale, height * scale) };
    } finally {
        URL.revokeObjectURL(address);
    }
};

const kinds: Partial<Record<string, (data: Bytes) => Promise<StillPictures>>> = {
    svg: drawDrawing,
    png: drawPicture, jpg: drawPicture, jpeg: drawPicture, gif: drawPicture, webp: drawPicture,
};

/** How a file is drawn; nothing where it is no picture. Fails with "look_too_large" or "look_damaged". */
export const drawerOf = (path: string) => kinds[path.split(".").at(-1)!.toLowerCase()];
