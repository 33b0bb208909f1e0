const letters = (data: Uint8Array, at: number, count: number) => String.fromCharCode(...data.subarray(at, at + count));

type Size = [width: number, height: number];

/** A frame may be larger than the screen that the file speaks of first. */
const sizeOfGif = (data: DataView): Size => {
    const tableSize = (flags: number) => (flags & 0x80 ? 3 << ((flags & 7) + 1) : 0);
    let at = 13 + tableSize(data.getUint8(10));
    while (data.getUint8(at) === 0x21) {
        at += 2;
        while (data.getUint8(at)) at += 1 + data.getUint8(at);
        at += 1;
    }
    return [Math.max(data.getUint16(6, true), data.getUint16(at + 5, true)), Math.max(data.getUint16(8, true), data.getUint16(at + 7, true))];
};

const sizeOfJpeg = (data: DataView): Size => {
    const hasSize = (marker: number) => marker >= 0xc0 && marker <= 0xcf && ![0xc4, 0xc8, 0xcc].includes(marker);
    let at = 2;
    for (;;) {
        while (data.getUint8(at) !== 0xff) at += 1;
        while (data.getUint8(at) === 0xff) at += 1;
        if (hasSize(data.getUint8(at))) return [data.getUint16(at + 6), data.getUint16(at + 4)];
        at += 1 + data.getUint16(at + 1);
    }
};

const sizeOfWebp = (data: DataView, kind: string): Size => {
    const threeBytes = (at: number) => data.getUint16(at, true) + (data.getUint8(at + 2) << 16) + 1;
    if (kind === "VP8X") return [threeBytes(24), threeBytes(27)];
    if (kind === "VP8 ") return [data.getUint16(26, true) & 0x3fff, data.getUint16(28, true) & 0x3fff];
    const bits = data.getUint32(21, true);
    return [(bits & 0x3fff) + 1, ((bits >>> 14) & 0x3fff) + 1];
};

const read = (data: Uint8Array): Size | undefined => {
    const view = new DataView(data.buffer, data.byteOffset, data.byteLength);
    if (letters(data, 0, 4) === "\x89PNG") return [view.getUint32(16), view.getUint32(20)];
    if (letters(data, 0, 4) === "GIF8") return sizeOfGif(view);
    if (letters(data, 0, 2) === "\xff\xd8") return sizeOfJpeg(view);
    if (letters(data, 0, 4) === "RIFF" && letters(data, 8, 4) === "WEBP") return sizeOfWebp(view, letters(data, 12, 4));
    return undefined;
};

/**
 * How many points a PNG, JPEG, GIF or WebP has, before anything of it is decoded: a file of 500 bytes can take a gigabyte.
 * None of what is something else, or broken.
 */
export const pointsOf = (data: Uint8Array) => {
    try {
        const [width, height] = read(data) ?? [];
        return width && height ? width * height : undefined;
    } catch {
        return undefined; // it ends too early
    }
};
