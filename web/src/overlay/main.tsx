// One page for several windows; its address says which it is in.
const asked = new URLSearchParams(location.search);
if (asked.has("bpPoolQueue")) (await import("../pool/window")).showPool(asked);
else await import("./main_overlay");

export {};
