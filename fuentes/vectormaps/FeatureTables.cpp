/*
 * Stages the table that belongs to a set of features, row i for feature i. If they came with a
 * table, TableCopy takes over its columns and raw rows, brings the names up to date and adds the
 * code page and template files. Otherwise TShapesDBFParser builds one, with columns from a
 * template beside the file or from the first feature's properties. Output goes through the
 * caller's FileTransaction, and it is left to the caller to complete that.
 */
#include "vectormaps/FeatureTables.h"

#include "base/ErrorTexts.h"
#include "files/folders/SafePaths.h"
#include "files/io/FileTransaction.h"
#include "files/translations/TIdiomaDef.h"
#include "formats/FileWork.h"
#include "formats/RecordText.h"
#include "formats/dbf/TDatosPRT.h"
#include "formats/dbf/TDatosShapeDBF.h"
#include "formats/dbf/TParserDBF.h"
#include "formats/dbf/TShapesDBFParser.h"
#include "polylines/set/TCjtoPolilineasCoords.h"

namespace {

// A group gives no column itself, only the fields at the ends of its branches, in their order.
void AddLeaves(const TCampos& fields, TCampos& leaves) {
    for (const TDatosCampo& field : fields)
        if (field.subcampos)
            AddLeaves(*field.subcampos, leaves);
        else
            leaves.Anyade(field.campo);
}

TStringNomFitx WithExtension(TStringNomFitx file, const char* extension) {
    file.Cambia_Ext(extension);
    return file;
}

// A line of a feature's text may follow its name, behind a bar.
DString NameOf(const TPolilineaCoords& feature) {
    const int bar = feature.nombre.strchr('|');
    // "Main|x" gives "Main"; "|x" gives an empty name, which counts below as none.
    return bar < 0 ? feature.nombre : feature.nombre.SubString(0, bar);
}

// Tries NAME, NAME_2, NAME_3 and so on until the table has no such column.
DString FreeColumnName(const TParserDBF& table) {
    DString name = "NAME";
    for (int n = 2; table.GetNumCampo(name) >= 0; n++) name = DString("NAME_") << n;
    return name;
}

// Made for a single Write. It holds references, so the features, their table and the transaction
// must outlive it.
class TableCopy {
public:
    TableCopy(TCjtoPolilineasCoords& features, const TStringNomFitx& file, FileTransaction& files)
        : features_(features), own_(*features.dbf), file_(file), files_(files) {}

    bool Write(DString& error, TMonitorProc* monitor) {
        constexpr int kUtf8 = 65001;
        const int page = own_.table->PageOfTexts();
        // A table that doesn't tell its code page is taken for UTF-8.
        table_.codepage = page ? page : kUtf8;
        table_.ImportaHeader(*own_.table);
        const int bound = own_.Busca_Campo(own_.NameField());
        // AddNames needs the copied header, as it looks there for a free column name.
        names_ = bound >= 0 ? bound : AddNames();
        const DString longest = names_ >= 0 ? LongestName() : DString();
        // The column gets its width before the first row, because all records of a table are
        // equally long.
        const bool written = table_.Crea(files_.Stage(file_), error) &&
                             (names_ < 0 || table_.MakeRoomFor(names_, longest)) && WriteRows(error, monitor);
        // An MPV file has the names, too.
        const bool isOnlyPlace = !TStringNomFitx(file_.nom_fitx_sinext()).es_extension("MPV");
        // Cut names are no failure: `error` gets a note, and the result can still be true.
        if (written && isOnlyPlace && names_ >= 0 && !table_.CanHold(names_, longest))
            // "The table of a shapefile holds texts of up..."
            AddNote(error, PtrIdiomaDef->DudazUZI[20238]);
        // Closing comes first, so that it happens even if writing failed.
        return table_.Cierra(&error) && written && StagePage(error) &&
               StageTemplate(bound < 0 && names_ >= 0, error);
    }

private:
    DString LongestName() {
        DString longest;
        // Compared in bytes, since a column's room is counted so: in UTF-8 an accented letter
        // takes two.
        for (const TPolilineaCoords& feature : features_.lineas)
            if (const DString name = NameOf(feature); table_.BytesOf(name) > table_.BytesOf(longest))
                longest = name;
        return longest;
    }

    int AddNames() {
        // If no feature has a name, there is no column for them either.
        if (!LongestName().strlen()) return -1;
        table_.columns.Anyade({FreeColumnName(table_), TCampoDBF::kText, TCampoDBF::kTypedText});
        return table_.columns.Numero() - 1;
    }

    bool WriteRows(DString& error, TMonitorProc* monitor) {
        StepCounter progress(monitor, features_.Numero());
        if (!table_.Incre_Registros(features_.Numero())) return false;
        DString cell;
        for (int i = 0; i < features_.Numero(); i++) {
            const TDatosShapeDBF* row = features_[i].datos_dbf.get();
            // A row of another table has other columns, so its bytes would make no sense here.
            // Such a feature gets just its name.
            if (row && row->parser == &own_ && row->record >= 0 && row->record < own_.Numero())
                table_.WriteRecord(i, own_.RawRow(row->record));
            // An empty name doesn't wipe out what the copied row holds.
            if (const DString name = NameOf(features_[i]); names_ >= 0 && name.strlen()) {
                table_.GetValorCampo(i, names_, cell);
                // An equal text isn't written again, and the cell keeps its bytes.
                if (cell != name) table_.SetValorCampo(i, names_, name);
            }
            if (!progress.Step()) return FailAsCancelled(error);
        }
        return true;
    }

    // The texts are copied as they are stored.
    bool StagePage(DString& error) {
        TStringNomFitx side = WithExtension(file_, "cpg");
        FindSideFile(file_, "cpg", side);
        return TShapesDBFParser::StageCodepage(side, table_.codepage, files_, error);
    }

    bool StageTemplate(bool names, DString& error) {
        // The name made here serves when there is no such file yet.
        TStringNomFitx source, target = WithExtension(file_, "PRT");
        FindSideFile(file_, "prt", target);
        DString text;
        // Read beside the table that the features came from, while the target lies beside the new
        // file.
        if (TFicheroZKV file; FindSideFile(own_.nombre, "prt", source) && file.Abre(source, kReadText))
            for (DString line; file.get_linea_CR(line);) text << line << "\r\n";
        if (text.View().starts_with("..")) text = "";  // it lies elsewhere
        if (names && !text.strlen()) text = "version       = 1\r\n";
        // Tells the next reader which column has the names, for example "*.name = NAME_2".
        if (names) text << "*.name = " << table_.columns[names_].name << "\r\n";
        if (!text.strlen()) return true;
        return SaveFile(files_.Stage(target), kWriteText, error,
                        [&](TFicheroZKV& f) { return f.PonTokenBin(text.c_str(), text.strlen()); });
    }

    TCjtoPolilineasCoords& features_;
    TShapesDBFParser& own_;
    const TStringNomFitx file_;
    FileTransaction& files_;
    TParserDBF table_;
    int names_ = -1;  // the column
};

}  // namespace

bool StageTable(TCjtoPolilineasCoords& features, const TStringNomFitx& file, FileTransaction& files,
                DString& error, TMonitorProc* monitor) {
    if (features.dbf && features.dbf->table) return TableCopy(features, file, files).Write(error, monitor);
    // Below, the first feature is needed for the columns.
    if (!features.Numero()) return true;
    TDatosPRT pattern;
    TCampos columns;
    TStringNomFitx known = WithExtension(file, "PRT");
    FindSideFile(file, "prt", known);
    if (pattern.Lee_PRT_o_Default(known)) pattern.GetCamposSave(columns);
    if (columns.Numero() <= 1) {  // the template that a former save has left names nothing but the names
        columns.Vacia();
        TCampos groups;
        // The first feature stands for all: a property that only later ones have gets no column.
        features[0].Obten_Campos_Props(groups);
        features[0].InflaSubCampos(groups);
        AddLeaves(groups, columns);
    }
    VectorP<TElementoGPS> rows(features.Numero(), 10, false);
    for (TPolilineaCoords& feature : features.lineas) rows.Anyade(feature);
    return TShapesDBFParser().Crea(file, columns, rows, error, monitor, &files);
}

bool FindTableBeside(const TStringNomFitx& file, TStringNomFitx& table) {
    // For "x.osm" the answer is false if "x.shp" is there, though `table` may be filled by then.
    // Callers must go by the result.
    TStringNomFitx shapes;
    return FindSideFile(file, "dbf", table) &&
           (file.es_extension("shp") || !FindSideFile(file, "shp", shapes));
}

// "x.mpv" gives "x.mpv.dbf", the form by which TableCopy knows that the names are kept elsewhere,
// too.
TStringNomFitx TableOfMpv(const TStringNomFitx& map) { return DString(map) << ".dbf"; }
