// pack.mjs FOLDER OUTPUT: makes the built front end a part of the program. Each file of the folder is compressed into
// OUTPUT/packed; OUTPUT/front_end.S takes these in, and OUTPUT/front_end.cpp is the table that finds them
// (src/app/asset_table.hpp).
import { createHash } from "node:crypto";
import { existsSync, mkdirSync, readFileSync, readdirSync, renameSync, statSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { promisify } from "node:util";
import { brotliCompress, constants } from "node:zlib";

const [folder, output] = process.argv.slice(2);
const packed = join(output, "packed");
mkdirSync(packed, { recursive: true });

/** @param {string} below @returns {string[]} */
const filesOf = (below) =>
    readdirSync(join(folder, below), { withFileTypes: true }).flatMap((entry) =>
        entry.isDirectory() ? filesOf(`${below}${entry.name}/`) : [below + entry.name],
    );

/** @param {string | Buffer} data @param {"hex" | "base64"} form */
const sha256 = (data, form) => createHash("sha256").update(data).digest(form);
/** @param {string} script */
const source = (script) => `'sha256-${sha256(script, "base64")}'`;

/** What stands between the tags of scripts that name no file. @param {string} page */
const inlineScripts = (page) =>
    [...page.matchAll(/<script\b([^>]*)>([^]*?)<\/script\s*>/gi)]
        .filter(([, attributes]) => !/\ssrc\s*=/i.test(attributes))
        .map(([, , script]) => script);

// A file's name is its content's, so what was compressed once is never compressed again.
const compress = promisify(brotliCompress);
/** @param {Buffer} data */
const pack = async (data) => {
    const path = join(packed, `${sha256(data, "hex")}.br`);
    if (!existsSync(path)) {
        const params = { [constants.BROTLI_PARAM_LGWIN]: 22, [constants.BROTLI_PARAM_SIZE_HINT]: data.length };
        writeFileSync(`${path}.new`, await compress(data, { params }));
        renameSync(`${path}.new`, path);
    }
    return path;
};

const names = filesOf("").sort((a, b) => Buffer.compare(Buffer.from(a), Buffer.from(b)));
const files = await Promise.all(
    names.map(async (name) => {
        let data = readFileSync(join(folder, name));
        // The program fills this in at each load, or the security policy refuses the style.
        if (name.endsWith(".html"))
            data = Buffer.from(data.toString().replace(/<style\b/gi, '$& nonce="__TARNIVEL_NONCE__"'));
        const path = await pack(data);
        return { key: JSON.stringify(`/${name}`), name, data, path, packedSize: statSync(path).size };
    }),
);
const scripts = files.filter(({ name }) => name.endsWith(".js"));
const inline = files
    .filter(({ name }) => name.endsWith(".html"))
    .flatMap(({ key, data }) => inlineScripts(data.toString()).map((script) => ({ key, hash: source(script) })));

const assembly = `    .section .rodata
${files.map(({ path }, index) => `    .global tn_asset_${index}\ntn_asset_${index}:\n    .incbin ${JSON.stringify(path)}\n`).join("")}
    .section .note.GNU-stack,"",@progbits
`;
const table = `#include "app/asset_table.hpp"
extern "C" {
${files.map((_, index) => `extern const char tn_asset_${index}[];\n`).join("")}}
namespace tarnivel::app {
namespace {
constexpr AssetTable::File files[] = {
${files.map((file, index) => `    {${file.key}, {tn_asset_${index}, ${file.packedSize}}, ${file.data.length}},\n`).join("")}};
constexpr std::string_view script_hashes[] = {
${scripts.map(({ data }) => `    "${source(data.toString().replaceAll("\r\n", "\n"))}",\n`).join("")}};
constexpr std::array<AssetTable::InlineScript, ${inline.length}> inline_scripts{{
${inline.map(({ key, hash }) => `    {${key}, "${hash}"},\n`).join("")}}};
}
AssetTable front_end() { return {files, script_hashes, inline_scripts}; }
}
`;
for (const [name, text] of Object.entries({ "front_end.S": assembly, "front_end.cpp": table }))
    writeFileSync(join(output, name), text);
