#pragma once
#include <functional>

#include "mapimport/JobWork.h"

// Joins the files of one name from several source folders into one working file. A joined file appears only
// once it is whole.

// Calls `make` unless the target was made from just these files, as they are now.
void MakeIfOutdated(const TStringNomFitx& target, const FileNames& sources,
                    const std::function<void()>& make);

void JoinShapes(const FileNames& sources, const TStringNomFitx& target, TMonitorProc& monitor);
// `compatible`: tables whose columns differ are joined by the names of those.
void JoinTables(const FileNames& sources, const TStringNomFitx& target, bool compatible,
                TMonitorProc& monitor);
void JoinTexts(const FileNames& sources, const TStringNomFitx& target, TMonitorProc& monitor);

// it, or the one that holds it, has the auxiliary data
bool EsCarpetaAx(const TStringNomFitx& folder);
// of those whose names begin so, the one with the highest number
TStringNomFitx BuscaUltimo(const TStringNomFitx& file);
