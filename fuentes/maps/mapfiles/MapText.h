#pragma once
#include <string_view>
#include <vector>

#include "base/TStringNomFitx.h"
#include "files/TFicheroZKV.h"

class TItemXML;
class TMapa;

// What the readers and writers of the maps' text files share.

inline constexpr char kMapFileTitle[] = "VarnoGPS MAP File";
inline constexpr char kHyperMapMainFile[] = "mainfile.imp";
inline constexpr int kReadText = TFicheroZKV::MF_Read | TFicheroZKV::MF_Text;
inline constexpr int kWriteText = TFicheroZKV::MF_Write | TFicheroZKV::MF_Text | TFicheroZKV::MF_Safe;

// The fields between commas, trimmed; empty ones count.
std::vector<DString> CommaFields(const DString& line);
// Of a hyper map's main file: the archive that holds it. Any other file stays.
TStringNomFitx FileOnDisk(const TStringNomFitx& map);
// Relative to the folder of `owner` when it lies below that.
TStringNomFitx RelativeTo(TStringNomFitx file, const TStringNomFitx& owner);
// The usable zone is more than the frame when a vertex lies off the image's corners.
bool IsInsideImage(const TMapa& map, double x, double y);
// The element "HiperMapLayers", as the file `target` is to hold it.
TItemXML HyperMapLayers(const TMapa& map, const TStringNomFitx& target);
