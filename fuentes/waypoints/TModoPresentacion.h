#pragma once
#include <cstdint>

// The numbers of these three stand in stored files.
enum EPosicionTextoBaliza : unsigned { TextDefault, TextAbove, TextBelow, TextLeft, TextRight, TextCentred };
enum ESymbolBackground : unsigned { BackgroundNone, BackgroundPlain, BackgroundPin, BackgroundDefault };
enum EWaypointParts : unsigned {
    ShowName = 1,
    ShowDescription = 2,
    ShowSymbol = 4,
    ShowAltitude = 8,
    ShowUrl = 16,
    ShowCircle = 32,
    ShowUsual = ShowName | ShowDescription | ShowSymbol | ShowCircle,
    ShowAll = 63,
};

// How a waypoint is shown, and what a speed camera adds to it, in 32 bits.
struct TModoPresentacion {
    static constexpr unsigned kNoHeading = 255, kDegreesPerHeading = 2, kKmhPerSpeed = 10;

    unsigned Mostrar : 8 = ShowUsual;  // EWaypointParts
    unsigned Rumbo : 8 = kNoHeading;
    unsigned PosTexto : 3 = TextDefault;
    unsigned FondoTransp : 1 = false;   // the label has no background
    unsigned IconoFallido : 1 = false;  // the symbol was looked for in vain
    unsigned RadarFrente : 1 = false;
    unsigned FondoSimbolo : 2 = BackgroundDefault;
    unsigned Velocidad : 4 = 0;  // the speed limit; 0: none

    void Default();  // by the settings
    bool Shows(EWaypointParts part) const { return Mostrar & part; }
    void Show(EWaypointParts part, bool on) { Mostrar = on ? Mostrar | part : Mostrar & ~part; }
    bool Diferente() const { return (Mostrar & ShowAll) != ShowUsual || FondoSimbolo != BackgroundNone; }
    void Lee_Codigo_OZI(int code);
    void Lee_TXT_Garmin(const char* text);  // "Symbol & Name" ...
};
