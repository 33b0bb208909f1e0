// Tells which sources may be compiled as one. Reads lines "target source" and prints "target unit source source …" where
// there are several. Sources share a unit when neither contains a name that the other keeps to itself, so that each means
// the same in company as alone.
import { readFileSync } from "node:fs";

const largest = 12;

const withoutTexts = (source) =>
    source
        .replace(/R"(\w*)\([^]*?\)\1"/g, "0")
        .replace(/"(\\.|[^"\\\n])*"|'(\\.|[^'\\\n])*'/g, "0")
        .replace(/\/\/.*/g, "");

// What a source declares for itself alone: in unnamed namespaces, and constants in others. Sources are formatted, so these
// declarations begin their lines.
function ownNames(lines) {
    const names = new Set();
    let depth = 0;
    let unnamedFrom = 0;
    let goesOn = false; // one declaration of several constants
    for (const line of lines) {
        if (goesOn || /^(?:constexpr|const|static) .*[={]/.test(line)) {
            for (const [, name] of line.matchAll(/(?:^|,)\s*\*?(\w+)\s*(?:=(?!=)|\{)/g)) names.add(name);
            goesOn = line.trimEnd().endsWith(",");
        }
        if (line.startsWith("namespace {")) unnamedFrom = depth + 1;
        else if ((unnamedFrom && depth === unnamedFrom && /^[A-Za-z]/.test(line)) || /^(?:constexpr|const|static) /.test(line)) {
            const name =
                /^(?:struct|class|enum class|enum|union|using|concept)\s+(\w+)/.exec(line) ??
                /(\w+)\s*(?:\(|=|\{|;|\[)/.exec(line.replace(/<[^()]*>/g, ""));
            if (name && !/^(?:TEST|INSTANTIATE|BENCHMARK)/.test(name[1])) names.add(name[1]);
        }
        depth += (line.match(/\{/g) ?? []).length - (line.match(/\}/g) ?? []).length;
        if (depth < unnamedFrom) unnamedFrom = 0;
    }
    return names;
}

// X11's headers define words such as None and Bool, which breaks what comes after them. A library's "main" must not come
// along with what stands beside it.
const staysAlone = /#include (<X11\/|".*\/x_connection\.hpp")|^int main\(/m;

function read(path) {
    const text = readFileSync(path, "utf8");
    const code = withoutTexts(text);
    const words = new Set(code.match(/[A-Za-z_]\w*/g));
    return { path, own: ownNames(code.split("\n")), words, alone: staysAlone.test(text) };
}

const overlaps = (names, words) => [...names].some((name) => words.has(name));
const fits = (unit, source) =>
    unit.length < largest &&
    !source.alone &&
    !unit[0].alone &&
    !unit.some((one) => overlaps(one.own, source.words) || overlaps(source.own, one.words));

const pairs = readFileSync(0, "utf8").split("\n").filter(Boolean).map((line) => line.split(" "));
const targetsOf = new Map();
for (const [, path] of pairs) targetsOf.set(path, (targetsOf.get(path) ?? 0) + 1);

const unitsOf = new Map();
for (const [target, path] of pairs) {
    if (targetsOf.get(path) > 1) continue; // what is in a unit isn't compiled by itself for any target
    if (!unitsOf.has(target)) unitsOf.set(target, []);
    const units = unitsOf.get(target);
    const source = read(path);
    const unit = units.find((one) => fits(one, source));
    if (unit) unit.push(source);
    else units.push([source]);
}
for (const [target, units] of unitsOf)
    for (const [index, unit] of units.filter((one) => one.length > 1).entries())
        console.log([target, index, ...unit.map((source) => source.path)].join(" "));
