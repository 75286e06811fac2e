#pragma once
#include <functional>

#include "files/TFicheroZKV.h"
#include "mapimport/JobWork.h"

// Writes a shapefile and its index from the records of others, numbering them anew. They take their names in
// Finish.
class ShapeWriter {
public:
    explicit ShapeWriter(const TStringNomFitx& target);

    // `change` may alter each record's content, but not the space that it covers. The monitor is started
    // anew.
    void Append(const TStringNomFitx& source, TMonitorProc& monitor,
                const std::function<void(std::string&)>& change = nullptr);
    void Finish();

private:
    void TakeHeader(const std::string& header, const TStringNomFitx& source);
    void Close(TFicheroZKV& file);

    PartialFile shapesName_, indexName_;
    TFicheroZKV shapes_, index_;
    int count_ = 0, type_ = 0;
    std::array<double, 8> box_{};  // least x and y, greatest x and y, the ranges of z and m
};
