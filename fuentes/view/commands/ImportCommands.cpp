// The commands that make tracks of tables in text files.
#include "base/threads/TProcesosLentos.h"
#include "dialogs/TForm_Importar_TXT.h"
#include "elements/fields/Fields.h"
#include "elements/fields/TValCampo.h"
#include "elements/filetypes/FileNameDialog.h"
#include "files/translations/TIdiomaDef.h"
#include "formats/SportNames.h"
#include "formats/textimport/TSchemaImportDataGPS.h"
#include "formats/textimport/TextTable.h"
#include "tracks/TVolGPS.h"
#include "view/Messages.h"
#include "view/PanelNews.h"
#include "view/commands/CommandFields.h"
#include "view/commands/Edits.h"

namespace {

using Values = std::vector<std::string_view>;
using Reader = std::unique_ptr<TElementoGPS> (*)(const TStringNomFitx&, const TSchemaImportDataGPS&,
                                                 DString& error);

// CAMPO_None lets a column be passed over: SetColumn drops what stands in it.
constexpr TEnumCampo kTrackColumns[] = {CAMPO_None,
                                        CAMPO_DateUtc,
                                        CAMPO_TimeUtc,
                                        CAMPO_CoordUtmZone,
                                        CAMPO_CoordX,
                                        CAMPO_CoordY,
                                        CAMPO_GpsAltitude,
                                        CAMPO_NavAltitudeAboveSeaLevel,
                                        CAMPO_BarometricAltitude,
                                        CAMPO_HeartRate,
                                        CAMPO_Cadence,
                                        CAMPO_Satellites};

// Receivers write zeros while they know no place.
bool AllZero(const Values& values, const TSchemaImportDataGPS& schema) {
    // Values and fields run in parallel, so there may not be more values than fields; ReadTrack
    // cuts them beforehand. One coordinate other than zero is enough to keep a line: 0 and 0 is
    // skipped, 0 and 41.5 stays. Without a coordinate column the answer is true.
    for (int i = 0; i < std::ssize(values); i++)
        if (const TEnumCampo field = schema.fields[i].campo; field == CAMPO_CoordX || field == CAMPO_CoordY)
            if (TextTable::Coordinate(values[i]) != 0) return false;
    return true;
}

// Stores one column in the point. Coordinates and zone are left out because the schema has already
// made the place of them, and an empty text leaves the field as it was.
void SetColumn(TPuntVol& point, TEnumCampo field, std::string_view text, const TProyeccion& system,
               char decimal, bool monthFirst) {
    if (text.empty() || field == CAMPO_None || field == CAMPO_CoordX || field == CAMPO_CoordY ||
        field == CAMPO_CoordUtmZone)
        return;
    TValCampo value;
    // The view into the line needn't end in a null character, so the length has to go with it.
    value.texto = DString(text.data(), int(text.size()));
    // Altitudes are turned into metres by the schema's system; other fields keep the number as
    // written.
    value.valor = TSchemaImportDataGPS::IsAltitude(field)
                      ? system.AltitudeInMetres(TSchemaImportDataGPS::Altitude(text, decimal))
                      : TextTable::Number(text, decimal);
    if (field == CAMPO_DateUtc || field == CAMPO_TimeUtc) {
        // Date and time can stand in separate columns, so reading begins with the time the point
        // already has and changes one part. Starting from an empty time would lose what the other
        // column gave. Text that can't be read changes nothing.
        TTemps time(point.Temps.segs);
        if (TextTable::ReadTime(value.texto, field == CAMPO_DateUtc, time, monthFirst))
            point.Temps = time.Segs1970();
    } else {
        DString error;
        point.Modifica_Campo_Global2(field, value, error);
    }
}

// A line without a place breaks the track there.
std::unique_ptr<TElementoGPS> ReadTrack(const TStringNomFitx& file, const TSchemaImportDataGPS& schema,
                                        DString& error) {
    TextTable table;
    if (DString reason; !table.Open(file, reason)) {
        error << "Error reading " << file << " file.";
        return nullptr;
    }
    // The order of day and month and the decimal mark are settled once for the whole file, so that
    // all its lines are read in the same way.
    const bool monthFirst = schema.MonthComesFirst(file);
    const char decimal = schema.DecimalMark(file);
    auto track = std::make_unique<TVolGPS>();
    Values values;
    bool joined = true;
    for (std::string_view line; table.Next(line);) {
        TextTable::Split(line, schema.separators.View(), schema.innerSeparators.View(), values);
        // Cuts surplus values but never adds any, which keeps the index valid for the fields too.
        // With 5 fields, 7 values become 5, and 3 stay 3.
        values.resize(std::min<size_t>(values.size(), schema.fields.Numero()));
        for (std::string_view& value : values) value = TextTable::Unquoted(value);
        const std::optional<TPuntoCoord> place = schema.Position(values, decimal);
        if (!place || AllZero(values, schema)) {
            joined = false;
            continue;
        }
        TPuntVol point;
        point.Coord = *place;
        // Has to stand before the columns are stored, so that it can't wipe an altitude that one
        // of them gives.
        point.Coord.alt = TBaliza::kNoAltitude;
        // The exchange uses up the break: after a good line, a bad one and two good ones, the
        // points get true, false and true. An empty line before a point breaks the track as well.
        point.Estado.joined = std::exchange(joined, true) && !table.afterEmptyLine;
        for (int i = 0; i < std::ssize(values); i++)
            SetColumn(point, schema.fields[i].campo, values[i], schema.projection, decimal, monthFirst);
        track->puntos.Anyade(std::move(point));
    }
    // A file that could be read but gave no place at all counts as a failure, so no empty track is
    // added.
    if (!track->NumeroPuntos()) {
        error = WithName(PtrIdiomaDef->Vuelos[20401], file);  // "%s has no points"
        return nullptr;
    }
    track->VerificaCamposExtra();
    track->TeModifique();
    GuessActivity(*track, file);
    return track;
}

// What sets one kind of import apart from another. The columns are only a view, so the array
// behind them must outlive the import.
struct TableImport {
    ETipoArchivo fileType;
    LanguageText title;
    std::span<const TEnumCampo> columns;
    Reader read;
    const char* extension;
};

bool AskSchema(const TableImport& kind, const TStringNomFitx& file, const TRectCoord& seen,
               TSchemaImportDataGPS& schema) {
    TCampos offered;
    for (const TEnumCampo field : kind.columns) offered.Anyade(field);
    return AskForTable(kind.title, file, offered, seen, schema);
}

// The parameter is empty, "table", or "table|schema"; what it doesn't tell is asked.
void ImportTables(const TableImport& kind, CommandCall& call) {
    call.view.Anula_ZoomPan();
    const std::string param = call.param;
    // With '|' as separator, "a.txt|walks" gives bar 5, the file "a.txt" and the schema "walks".
    // If there is none, bar is npos and substr takes the whole parameter as the file.
    const size_t bar = param.find(SeparatorOf(param, '|'));
    TStringNomFitx named = param.substr(0, bar).c_str();
    VectorS<TStringNomFitx> files;
    // A name in the parameter stands for one file; the dialogue may give several. Cancelling it,
    // or choosing none, ends the command.
    if (named.strlen())
        files.Anyade(named);
    else if (!Get_Nombre_Archivo(kind.fileType, named, GNA_AbrirVarios, kind.title, &files) ||
             !files.Numero())
        return;
    TSchemaImportDataGPS schema;
    DString unread;
    // The schema is asked for if none was named or the named one can't be read. That happens once,
    // with the first file as the sample, and the answer serves for all files.
    if ((bar == param.npos || !schema.LeeEx(param.c_str() + bar + 1, unread)) &&
        !AskSchema(kind, files[0], SeenArea(call.view), schema))
        return;

    // Must be declared before the loop and live to the end of the function, so that the panels
    // wait for all the files and not for each.
    const PanelsWait untilAllAreAdded(call.view);
    for (const TStringNomFitx& file : files) {
        DString error;
        // The temporary clock lasts only for this statement, so it is gone before an error is
        // shown.
        std::unique_ptr<TElementoGPS> read = (TRelojTierra(), kind.read(file, schema, error));
        call.view.ShowError(error);
        // The first file that fails ends the import; the tracks added before it stay.
        if (!read) break;
        read->nombre = file;
        // The track is named after its table, with its own extension: "walk.txt" becomes
        // "walk.trk".
        read->nombre.Cambia_Ext(kind.extension);
        if (TElementoGPS* added = AddNewFile(call.view, std::move(read), call.made != nullptr))
            call.made = added;
    }
    // The view goes to the last track that was added; if there was none, it stays where it is.
    if (call.made) call.view.Ejecuta_Comanda_Obj(CMD_ZoomToElement, call.made);
}

void Click_Command_Vuelos_Importar(CommandCall& call) {
    // "Import tracks from a table"
    ImportTables({TA_VuelosTexto, TIdiomaDefGPS::Menu(155), kTrackColumns, ReadTrack, "trk"}, call);
}

}  // namespace

CommandRows ImportCommands() {
    return {
        {CMD_ImportTracks, TABLE_Desktop, Click_Command_Vuelos_Importar},
    };
}
