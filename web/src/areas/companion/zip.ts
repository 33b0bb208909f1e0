/** What a ZIP says of one of its files. */
export interface ZipEntry {
    path: string;
    size: number;
    read: () => Promise<Uint8Array<ArrayBuffer>>;
}

export class DamagedZip extends Error {}

const textOf = new TextDecoder();
const endMark = 0x06054b50;
const entryMark = 0x02014b50;
const endSize = 22;
const longestComment = 0xffff;

const viewOf = async (file: Blob, from: number, to: number) => new DataView(await file.slice(from, to).arrayBuffer());

const crcTable = Uint32Array.from({ length: 256 }, (_, byte) => {
    let value = byte;
    for (let bit = 0; bit < 8; bit++) value = value & 1 ? (value >>> 1) ^ 0xedb88320 : value >>> 1;
    return value;
});
const crcOf = (data: Uint8Array) => {
    let crc = -1;
    for (const byte of data) crc = (crc >>> 8) ^ crcTable[(crc ^ byte) & 255]!;
    return ~crc >>> 0;
};

/** Never more than the ZIP has said before: a small one may unfold to any size. */
const readWhole = async (stream: ReadableStream<Uint8Array>, size: number) => {
    const whole = new Uint8Array(size);
    const reader = stream.getReader();
    let filled = 0;
    for (;;) {
        const { done, value } = await reader.read();
        if (done) break;
        if (filled + value.length > size) {
            void reader.cancel().catch(() => {});
            throw new DamagedZip();
        }
        whole.set(value, filled);
        filled += value.length;
    }
    if (filled < size) throw new DamagedZip();
    return whole;
};

const unpackers: Partial<Record<number, (packed: Blob) => ReadableStream<Uint8Array>>> = {
    0: (packed) => packed.stream(),
    8: (packed) => packed.stream().pipeThrough(new DecompressionStream("deflate-raw") as ReadableWritablePair<Uint8Array, Uint8Array>),
};

const readEntry = async (file: Blob, at: { start: number; packedSize: number; size: number; method: number; crc: number }) => {
    const head = await viewOf(file, at.start, at.start + 30);
    if (head.byteLength < 30) throw new DamagedZip();
    const begin = at.start + 30 + head.getUint16(26, true) + head.getUint16(28, true);
    const unpack = unpackers[at.method];
    if (!unpack) throw new DamagedZip();
    const whole = await readWhole(unpack(file.slice(begin, begin + at.packedSize)), at.size).catch(() => {
        throw new DamagedZip();
    });
    if (crcOf(whole) !== at.crc) throw new DamagedZip();
    return whole;
};

/** The files of a ZIP; nothing is unpacked yet. */
export const readZip = async (file: Blob): Promise<ZipEntry[]> => {
    const tailStart = Math.max(0, file.size - endSize - longestComment);
    const tail = await viewOf(file, tailStart, file.size);
    let end = tail.byteLength - endSize;
    while (end >= 0 && tail.getUint32(end, true) !== endMark) end--;
    if (end < 0) throw new DamagedZip();

    const start = tail.getUint32(end + 16, true);
    const list = await viewOf(file, start, start + tail.getUint32(end + 12, true));
    const entries: ZipEntry[] = [];
    let at = 0;
    for (let left = tail.getUint16(end + 10, true); left > 0; left--) {
        if (at + 46 > list.byteLength || list.getUint32(at, true) !== entryMark) throw new DamagedZip();
        const [nameSize, extraSize, commentSize] = [28, 30, 32].map((place) => list.getUint16(at + place, true)) as [number, number, number];
        if (at + 46 + nameSize > list.byteLength) throw new DamagedZip();
        const path = textOf.decode(new Uint8Array(list.buffer, at + 46, nameSize));
        const size = list.getUint32(at + 24, true);
        const place = {
            start: list.getUint32(at + 42, true),
            packedSize: list.getUint32(at + 20, true),
            size,
            method: list.getUint16(at + 10, true),
            crc: list.getUint32(at + 16, true),
        };
        if (!path.endsWith("/")) entries.push({ path, size, read: () => readEntry(file, place) });
        at += 46 + nameSize + extraSize + commentSize;
    }
    return entries;
};
