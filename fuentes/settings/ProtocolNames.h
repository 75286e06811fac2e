#pragma once

// What the user reads for a protocol's name, which settings keep: "Auto-Detect" is in his language.
const char* ShownProtocolName(const char* name);
