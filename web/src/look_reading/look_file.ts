import { base64Of } from "../shared/base64";
import { Failure } from "../shared/call";
import { largeOf } from "../shared/companion_look";
import { drawerOf } from "./still_pictures";
import { DamagedZip, readZip, type ZipEntry } from "./zip";

/** A look as the program takes it. */
export interface LookFile {
    id: string;
    name: string;
    version: string;
    manifest: object;
    files: object[];
}

const largestFile = 16 << 20;
const largestLook = 64 << 20;
const mostFiles = 240;
const refuse = (code: "look_too_large" | "look_damaged" | "not_a_look") => {
    throw new Failure(code);
};

/** As the program reads it, or the phrases would differ. */
const manifestText = (value: unknown, characters: number) => {
    if (typeof value === "number") return JSON.stringify(value);
    if (typeof value !== "string") return "";
    return [...value.trim().split(/\s+/u).join(" ")].slice(0, characters).join("");
};

const sha256Of = async (data: Uint8Array<ArrayBuffer>) =>
    Array.from(new Uint8Array(await crypto.subtle.digest("SHA-256", data)), (byte) => byte.toString(16).padStart(2, "0")).join("");

const manifestName = "manifest.json";

/** Whoever packs a folder may have it in the ZIP as well. */
const filesOfLook = (entries: ZipEntry[]) => {
    const manifest = entries
        .filter(({ path }) => path === manifestName || path.endsWith(`/${manifestName}`))
        .sort((one, other) => one.path.length - other.path.length)[0];
    if (!manifest) return refuse("not_a_look");
    const folder = manifest.path.slice(0, -manifestName.length);
    return entries.filter(({ path }) => path.startsWith(folder)).map((entry) => ({ ...entry, path: entry.path.slice(folder.length) }));
};

type Asset = Record<string, unknown>;
type Manifest = Record<string, unknown> & { assets: Asset[] };

const readManifest = async (files: ZipEntry[]) => {
    const data = await files.find(({ path }) => path === manifestName)!.read();
    try {
        const manifest = JSON.parse(new TextDecoder().decode(data));
        if (manifest && typeof manifest === "object" && Array.isArray(manifest.assets)) return manifest as Manifest;
    } catch {}
    return refuse("not_a_look");
};

/** As the program compares them */
const plainPath = (path: unknown) => manifestText(path, 320).replaceAll("\\", "/").replace(/^(\.\/)+/, "");

interface KeptFile {
    path: string;
    data: Uint8Array<ArrayBuffer>;
}

/** Its pictures stand in the look as they were drawn here, and nothing else of it is ever shown. */
const drawPictures = async (manifest: Manifest, files: ZipEntry[]) => {
    const kept: KeptFile[] = [];
    const keep = (data: KeptFile["data"]) => {
        const path = `pictures/${kept.length}.png`;
        kept.push({ path, data });
        return path;
    };
    const drawn = new Map<ZipEntry, { usual: string; large?: string; sha256: string }>();
    const draw = async (file: ZipEntry, drawer: NonNullable<ReturnType<typeof drawerOf>>) => {
        const data = await file.read(); // one after the other: together they may be large
        const { usual, large } = await drawer(data);
        return { usual: keep(usual), large: large && keep(large), sha256: await sha256Of(data) };
    };
    const own: Asset[] = [];
    const larger: Asset[] = [];
    for (const asset of manifest.assets) {
        const file = files.find(({ path }) => plainPath(path) === plainPath(asset?.path));
        if (!file) return refuse("not_a_look");
        const drawer = drawerOf(file.path);
        if (!drawer) continue;
        const pictures = drawn.get(file) ?? (await draw(file, drawer));
        drawn.set(file, pictures);
        const { sha256, sha_256, hash_sha256, hash, ...said } = asset;
        const expected = manifestText(sha256 ?? sha_256 ?? hash_sha256 ?? hash, 96).toLowerCase();
        if (expected && expected !== pictures.sha256) refuse("look_damaged");
        own.push({ ...said, path: pictures.usual });
        if (pictures.large) larger.push({ ...said, id: largeOf(manifestText(asset.id, 90)), path: pictures.large });
    }
    for (const file of files)
        if (!drawerOf(file.path) && file.path !== manifestName) kept.push({ path: file.path, data: await file.read() });
    return { manifest: { ...manifest, assets: [...own, ...larger] }, kept };
};

/** Fails with "look_too_large", "look_damaged" or "not_a_look". */
export const readLook = async (file: Blob): Promise<LookFile> => {
    try {
        const files = filesOfLook(await readZip(file));
        const total = files.reduce((sum, { size }) => sum + size, 0);
        if (files.length > mostFiles || total > largestLook || files.some(({ size }) => size > largestFile)) refuse("look_too_large");
        const told = await readManifest(files);
        const [id, name, version] = [manifestText(told.id, 96), manifestText(told.name, 160), manifestText(told.version, 80)];
        if (!id || !name || !version) refuse("not_a_look");
        const { manifest, kept } = await drawPictures(told, files);
        const payloads: object[] = [];
        for (const { path, data } of [{ path: manifestName, data: new TextEncoder().encode(JSON.stringify(manifest)) }, ...kept]) {
            const isManifest = path === manifestName;
            const [sha256, base64] = [await sha256Of(data), await base64Of(new Blob([data]))];
            payloads.push({ sourcePath: path, sizeBytes: data.length, sha256, base64, manifest: isManifest, asset: !isManifest });
        }
        return { id, name, version, manifest, files: payloads };
    } catch (error) {
        if (error instanceof DamagedZip) return refuse("look_damaged");
        throw error;
    }
};
