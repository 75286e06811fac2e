#pragma once
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "files/TFicheroZKV.h"
#include "plugins/MP/TTablaCapas.h"

// Reads a map in the Polish format, section by section, and hands its objects to the host.
//
// Roads are cut at their nodes. A merged file holds several maps, each after its "[IMG ID]"; their numbers of
// nodes and cities are made unique. A bad number drops the rest of its section only.
class MapReader {
public:
    MapReader(const TTablaCapas& layers, VectorSink& sink) : layers_(layers), sink_(sink) {}

    bool Read(TFicheroZKV& file, Progress progress, std::string& error);

private:
    static constexpr int kWestern = 1252, kWesternOrUtf8 = 1;  // code pages

    struct Entry {
        std::string_view key, value;
    };

    // An object as far as its section has described it.
    struct Object {
        TLineAttributesPlugIn record = kBlankRecord;
        int typeCode = 0xFFFF;
        std::string_view label, phone, street, houseNumber, coordinates;
    };

    void SplitBody();
    void Trata_Seccion(std::string_view header);
    void ReadMapHeader();
    void ReadRestrictions();
    void ReadObject(int kind);
    bool ReadAttribute(const Entry& entry, Object& object);
    void ReadRouting(std::string_view parameters, TLineAttributesPlugIn& record);

    bool CreaLineas(const Object& object);
    bool ReadPoints(std::string_view coordinates);
    void Trata_Label(const Object& object);
    void SendPiece(TLineAttributesPlugIn record, int first, int last, int startNode, int endNode);
    void Asocia_Numeros_Calle(TLineAttributesPlugIn& record, int firstPoint);
    bool UniqueNode(std::string_view number, int& id) const;

    const TTablaCapas& layers_;
    VectorSink& sink_;
    int maps_ = 0, lines_ = 0;
    int codePage_ = kWesternOrUtf8;

    // Of the current section; members, so that their memory serves the next one.
    std::string body_, label_;
    std::vector<Entry> entries_;
    std::vector<std::string_view> nodes_, numbers_, words_;
    std::vector<TVectorPointPlugIn> points_;
};
