#pragma once
#include <vector>

#include "base/TTemps.h"
#include "elements/fields/Fields.h"

// What a bar chart over time is to show.
struct TDatosGraficasBarras {
    TEnumCampo field = CAMPO_BookNumberOfTracks;
    TTemps start, end;  // an invalid one is no limit
    EIntervalosTemps interval = IT_Month;
};

// The contents of a bar chart. Values are in the international unit of the field.
struct TGraficasBarras {
    struct Bar {
        double value = 0, weight = 0;
    };

    TEnumCampo field = CAMPO_None;
    std::vector<Bar> bars;
    DString title, axis_title;
    std::vector<DString> labels, value_labels;  // one for each bar, or none

    void Init(TEnumCampo shown, bool, int count, int) {
        field = shown;
        bars.assign(size_t(count), {});
    }
};
