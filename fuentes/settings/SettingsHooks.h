#pragma once

class TConfig;

// Lower rooms ask for settings through slots of their own; these fill and follow them.
void JoinSettings(TConfig& config);
void ReleaseSettings();
