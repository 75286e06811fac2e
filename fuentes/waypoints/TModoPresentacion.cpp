/*
 * Sets which parts of a waypoint are shown, from the settings or from the codes and texts of other
 * formats, with a fallback for unknown ones.
 */
#include "waypoints/TModoPresentacion.h"

#include "settings/TConfig.h"

void TModoPresentacion::Default() {
    *this = {};
    // A negative setting leaves ShowUsual, which the line above has put back.
    if (const int parts = Config->Balizas.PresentationMode; parts >= 0) Mostrar = parts;
}

void TModoPresentacion::Lee_Codigo_OZI(int code) {
    enum { SymbolAndName = 4, OnlySymbol, SymbolAndDescription };
    Mostrar = code == SymbolAndName          ? ShowSymbol | ShowName
              : code == OnlySymbol           ? ShowSymbol
              : code == SymbolAndDescription ? ShowSymbol | ShowDescription
                                             : ShowName;
}

void TModoPresentacion::Lee_TXT_Garmin(const char* text) {
    // Null is read like an unknown text, which shows three parts.
    const std::string_view mode = text ? text : "";
    Mostrar = mode == "Symbol & Name"          ? ShowSymbol | ShowName
              : mode == "Symbol"               ? ShowSymbol
              : mode == "Symbol & Description" ? ShowSymbol | ShowDescription
                                               : ShowSymbol | ShowName | ShowDescription;
}
