/*
 * Writes an open rmap map to another file, as a plain copy or at half size, and then goes on with
 * the new file in place of the old. A copy takes over all bytes and gets another text afterwards
 * if one is given; at half size a new file is built whose levels are those of the source from the
 * second on. Either way the target is committed only as the last step.
 */
#include "base/TMonitorProc.h"
#include "drawing/imagefiles/TDibIGformat.h"
#include "files/io/FileTransaction.h"
#include "files/translations/TIdiomaDef.h"
#include "maps/rmap/TVisorVarnoGPSFormat.h"

bool TVisorVarnoGPSFormat::GravateComo_rmap_a_rmap(const TStringNomFitx& target, DString& error,
                                                   TMonitorProc* monitor, const char* options,
                                                   const DString* text) {
    const bool halved = options && std::strstr(options, "/zoom50");
    DString own;
    // A copy carries its text section along with the bytes, but the half-size file is made anew,
    // so its text has to be read first.
    if (halved && !text && !Lee_Extra_Texto(own, error)) return false;
    if (!(halved ? WriteHalfSize(target, text ? *text : own, error, monitor, options)
                 : WriteCopy(target, text, error, monitor)))
        return false;
    const TStringNomFitx name = target;  // which may be this viewer's own
    Deletea();
    return Abre(name, error);
}

bool TVisorVarnoGPSFormat::WriteCopy(const TStringNomFitx& target, const DString* text, DString& error,
                                     TMonitorProc* monitor) {
    FileTransaction transaction;
    const TStringNomFitx staged = transaction.Stage(target);
    TFicheroZKV copy;
    // Held for the whole copying, because reading a cell moves the position of the same file.
    std::unique_lock lock(crit_fichero);
    if (!copy.Abre(staged, TFicheroZKV::MF_Write | TFicheroZKV::MF_Binary) || !fichero.Posicionate64(0) ||
        !fichero.CopyFileData(copy, fichero.FileSize64(), monitor) || !copy.CierraEx()) {
        // "The file %s can't be written"
        if (!TMonitorProc::HayStop(monitor)) error.Dsprintf(PtrIdiomaDef->DudazUZI[51], target.c_str());
        return false;
    }
    lock.unlock();
    // The second viewer lives only for this statement, so its destructor has closed the staged
    // file before Commit runs.
    if (TVisorVarnoGPSFormat other;
        text && !(other.Abre(staged, error) && other.Guarda_Extra_Texto(*text, error)))
        return false;
    return transaction.Commit(error);
}

// The records are copied as they are: JPEG cells lose nothing.
bool TVisorVarnoGPSFormat::WriteHalfSize(const TStringNomFitx& target, const DString& text, DString& error,
                                         TMonitorProc* monitor, const char* options) {
    // Rounds away from zero and keeps the sign of the height: 1001 gives 501 and -1001 gives -501.
    const int halfWidth = width / 2 + width % 2, halfHeight = height / 2 + height % 2;
    DString sameTiles;
    // With equal tiles, level n of the source has as many cells as level n - 1 here, so records
    // fit without being cut again.
    sameTiles << "/tilex=" << tile_ancho << " /tiley=" << tile_alto << " " << options;
    TDibIG model;
    TVisorVarnoGPSFormat half;
    half.texto_final = text;
    if (!model.Crea3(halfWidth, halfHeight, bits_pixel, num_colores, paleta.get(), nullptr,
                     TDibIG::ScanBytes(halfWidth, bits_pixel)) ||
        !half.InitCrea(target, model, error, sameTiles, tipo_celda))
        return false;

    TMonitorProc::Start(monitor, SaturateInt(1LL * niveles[0].ncells_x * niveles[0].ncells_y / 3 + 1));
    // A source with a single level has no smaller one to copy, so the new first level is reduced
    // from it.
    if (GetNumLevels() == 1 && !half.CreaSubcapa(0, *this, 0, error, monitor)) return false;
    for (int number = 1; number < GetNumLevels(); number++) {
        const TCapaRaster *level = half.LevelToWrite(number - 1), &source = niveles[size_t(number)];
        if (!level) break;
        if (level->ncells_x != source.ncells_x || level->ncells_y != source.ncells_y) {
            error = "Error, rmap has not the same number of cells!";
            return false;
        }
        // Records pass undecoded, except those of a vdem_v4 map, which are decoded and packed
        // again.
        const auto copy = [&](int column, int row, TCeldaRaster& cell, DString& cellError) {
            return CargaCeldaDirecta(number, row, column, !vdem_v4, cell, cellError) &&
                   (!vdem_v4 || cell.Guarda_Raster(half.tipo_celda, half.CellFormat(), cellError));
        };
        if (!half.WriteCells(number - 1, {0, 0, source.ncells_x, source.ncells_y}, copy, error, monitor))
            return false;
    }
    TMonitorProcHijo rest(monitor, 0);
    return half.Finaliza(error, &rest);
}

bool TVisorVarnoGPSFormat::Script_Compress4to1(const TStringNomFitx (&inputs)[4],
                                               const TStringNomFitx& output, DString& error) {
    TDibIGformat tiles[4], result;
    DString ignored;
    // Only the first image is required; errors of the other three are dropped.
    for (int i = 0; i < 4; i++)
        if (!tiles[i].Lee(inputs[i], i ? ignored : error, nullptr, "/nocache") && i == 0) return false;
    TCeldaRaster::CreaSubCelda2({&tiles[0], &tiles[1], &tiles[2], &tiles[3]}, result);
    return result.Guarda(output, error);
}
