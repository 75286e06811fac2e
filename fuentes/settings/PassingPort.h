#pragma once

struct TConfigPuerto;

// The device has another port until the program ends. The stored settings keep its usual one, unless the user
// chooses a port.
void UsePortMeanwhile(TConfigPuerto& settings, int i, int port);
