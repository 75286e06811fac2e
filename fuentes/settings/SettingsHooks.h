#pragma once

class TConfig;

// Lower rooms ask for settings through slots of their own; these fill and follow them.
void Une_Ajustes(TConfig& config);
void Suelta_Ajustes();
