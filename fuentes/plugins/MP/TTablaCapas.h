#pragma once
#include <deque>
#include <string>
#include <unordered_map>

#include "plugins/common/Host.h"

class TItemXML;

// Only layers carry night colours.
inline constexpr TLineAttributesPlugIn kBlankRecord{.size =
                                                        VARNO_SIZE_THROUGH(TLineAttributesPlugIn, drawTexts)};

// The layer of one kind and type code of objects.
struct TCapaMP {
    std::string name, icon;
    TLineAttributesPlugIn record = kBlankRecord;  // points at the two texts
};

// The table that gives each type code its layer. It is read once, whole or not at all, and serves all maps.
class TTablaCapas {
public:
    // Announces its layers. Null: it couldn't be read, and the next call tries again.
    static const TTablaCapas* Init(const std::string& file, VectorSink& sink, std::string& error);

    const TCapaMP* BuscaPtr(int kind, int typeCode) const;  // the first in the file

private:
    bool Read(const std::string& file, std::string& error);
    bool trataLayer(const TItemXML& element, int kind, std::string& error);
    static int64_t Key(int kind, int typeCode) { return int64_t(kind) << 32 | uint32_t(typeCode); }

    std::deque<TCapaMP> layers_;
    std::unordered_map<int64_t, const TCapaMP*> byCode_;
};

void Trata_Capas(VectorSink& sink);  // announces the levels of detail
