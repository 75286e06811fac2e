#pragma once

class TElementoGPS;

// Whether the user lets go the signature that somebody else gave the file. Nothing has changed then.
bool AskToLoseSignature(const TElementoGPS& file);
