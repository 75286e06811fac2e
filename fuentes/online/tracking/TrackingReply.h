#pragma once
#include <memory>
#include <optional>
#include <string_view>
#include <vector>

#include "elements/fields/FieldCatalogue.h"
#include "formats/sentences/TDatosGPSActual.h"

// What the live-tracking server answers: a status word, then one record a word. "&" and line ends part words.
//
// The first letter tells what a record is: "A" the mobile that the next ones belong to, "B" a position in
// fixed columns, "C", "X" and "Y" attributes, "M" a message, "D" an input that has switched. Records of other
// kinds, damaged ones and places off the earth are passed over.

struct TrackingReply {
    // `names`: each mobile gives a record of its own, without data.
    static TrackingReply Read(std::string_view text, const char* protocol, bool names = false);

    std::vector<std::unique_ptr<TDatosGPSActual>> records;
    std::optional<unsigned> serverTime;  // the last word of a whole reply: seconds since 2000
    std::optional<unsigned> period;      // seconds that the server wants between two requests
    std::optional<int> users;
};

struct TrackingAttribute {
    TEnumCampo field = TEnumCampo(0);
    DString value;
};
// "X907=ana@example.org"; `prefixed`: with "PRMLP:" before it, as records have them.
TrackingAttribute Parsea_Atributos_VTR(std::string_view text, bool prefixed);

constexpr double kTrackingEpoch = 946684800;  // 2000-01-01, in seconds since 1970
