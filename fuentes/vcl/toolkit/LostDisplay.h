#pragma once

// The session may end the display before it tells the programs, and then the toolkit would end this one at
// once. Instead `lost` is called, wherever the main thread was; when it returns, that goes on. But nothing is
// shown any more, nobody answers, and the toolkit's loop no longer ends. To be called once it has started.
void WhenDisplayIsLost(void (*lost)());
