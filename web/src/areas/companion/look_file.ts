import { base64Of } from "../../shared/base64";
import { Failure } from "../../shared/call";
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

const readManifest = async (files: ZipEntry[]) => {
    const data = await files.find(({ path }) => path === manifestName)!.read();
    try {
        const manifest = JSON.parse(new TextDecoder().decode(data));
        if (manifest && typeof manifest === "object") return manifest as Record<string, unknown>;
    } catch {}
    return refuse("not_a_look");
};

/** Reads a ZIP that the player has chosen; whether it is a look, the program decides. Fails with "look_too_large", "look_damaged" or "not_a_look". */
export const readLook = async (file: Blob): Promise<LookFile> => {
    try {
        const files = filesOfLook(await readZip(file));
        const total = files.reduce((sum, { size }) => sum + size, 0);
        if (files.length > mostFiles || total > largestLook || files.some(({ size }) => size > largestFile)) refuse("look_too_large");
        const manifest = await readManifest(files);
        const [id, name, version] = [manifestText(manifest.id, 96), manifestText(manifest.name, 160), manifestText(manifest.version, 80)];
        if (!id || !name || !version) refuse("not_a_look");
        const payloads: object[] = [];
        for (const { path, size, read } of files) {
            const data = await read(); // one after the other: together they may be large
            const isManifest = path === manifestName;
            const [sha256, base64] = [await sha256Of(data), await base64Of(new Blob([data]))];
            payloads.push({ sourcePath: path, sizeBytes: size, sha256, base64, manifest: isManifest, asset: !isManifest });
        }
        return { id, name, version, manifest, files: payloads };
    } catch (error) {
        if (error instanceof DamagedZip) return refuse("look_damaged");
        throw error;
    }
};
