// Prints a header with a readable name for every call of the module.
// Arguments: the package's jolt-physics.wasm.js, and the jolt.h that wasm2c made.
const fs = require("fs");
const [script, header] = process.argv.slice(2).map((path) => fs.readFileSync(path, "utf8"));

const symbols = new Map();
for (const [, name, symbol] of header.matchAll(/\/\* export: '([^']*)' \*\/\n[^\n]*?(Z_joltZ_\w+)\(/g)) {
  symbols.set(name, symbol);
}
const lines = ["#pragma once", '#include "jolt.h"'];
for (const [, call, name] of script.replace(/\n/g, "").matchAll(/Module\._emscripten_bind_(\w+)=\w+\.([\w$]+)/g)) {
  lines.push(`#define J_${call} ${symbols.get(name)}`);
}
console.log(lines.join("\n"));
