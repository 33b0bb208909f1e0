const faintest = 40; // of 255

let known: { name: string; width: number; colours: Uint8ClampedArray } | undefined;

/** The picture as it fills the window, once for all points. */
const coloursOf = (picture: HTMLImageElement) => {
    const { innerWidth: width, innerHeight: height } = window;
    const name = `${width} ${height} ${picture.src}`;
    if (known?.name === name) return known;
    const scale = Math.min(width / picture.naturalWidth, height / picture.naturalHeight);
    const [shownWidth, shownHeight] = [picture.naturalWidth * scale, picture.naturalHeight * scale];
    const canvas = Object.assign(document.createElement("canvas"), { width, height });
    const context = canvas.getContext("2d", { willReadFrequently: true })!;
    context.drawImage(picture, (width - shownWidth) / 2, (height - shownHeight) / 2, shownWidth, shownHeight);
    return (known = { name, width, colours: context.getImageData(0, 0, width, height).data });
};

/** Whether a picture that fills the window shows anything there; the rest of it is clear. */
export const isPainted = (picture: HTMLImageElement, x: number, y: number) => {
    if (!picture.complete || !picture.naturalWidth) return true;
    const { width, colours } = coloursOf(picture);
    return colours[4 * (Math.floor(y) * width + Math.floor(x)) + 3]! >= faintest;
};
