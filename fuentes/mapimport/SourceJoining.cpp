/*
 * Joins source files of one kind into one target: shapes through ShapeWriter, texts as copied
 * bytes, and tables as copied bytes when their headers agree, or else row by row. Each result is
 * written under a partial name and takes its own as the last step, so that a failure midway leaves
 * no half-made target. MakeIfOutdated spares the work while the sources stay as recorded beside
 * the target.
 */
#include "mapimport/SourceJoining.h"

#include "files/folders/TFitxUtils.h"
#include "files/translations/TIdiomaDef.h"
#include "formats/dbf/TParserDBF.h"
#include "mapimport/ShapeWriter.h"

namespace {

constexpr int kCompatibleHeadersWarning = 25005;
constexpr char kEndOfTable = 0x1A;

void RequireContent(const TStringNomFitx& file) {
    if (!TFitxUtils::Tamanyo_Archivo_b(file))
        FailJob(WithNames(PtrIdiomaDef->Fendrilo[23036], file));  // "The source %s is empty."
}

void OpenSourceTable(TParserDBF& table, const TStringNomFitx& file) {
    RequireContent(file);
    if (DString error; !table.Abre(file, error, false))
        FailJob(WithNames(PtrIdiomaDef->Fendrilo[23037], file, error));  // "The table %s can't be read: %s"
}

// Files that follow one another in a new one.
class Concatenation {
public:
    explicit Concatenation(const TStringNomFitx& target) : partial_(target) {
        if (!out.Abre(partial_.name, out.MF_Write | out.MF_Binary)) FailWriting(target);
    }
    void Append(const TStringNomFitx& source, long long from, long long bytes, TMonitorProc& monitor) {
        TFicheroZKV in;
        TMonitorProcHijo copying(&monitor, 1);
        if (DString error; !in.Abre(source, in.MF_Read | in.MF_Binary, &error)) FailJob(error);
        const bool copied = in.Posicionate64(from) && in.CopyFileData(out, bytes, &copying);
        // Looked at before `copied`, so that a copy cut short by a cancel isn't reported as a
        // failed write.
        StopIfCancelled(monitor);
        if (!copied) FailWriting(partial_.name);
    }
    void Finish() {
        if (!out.CierraEx()) FailWriting(partial_.name);
        partial_.Finish();
    }

private:
    PartialFile partial_;

public:
    TFicheroZKV out;  // closes before its name goes
};

void Unifica_Archivos(const FileNames& sources, const TStringNomFitx& target, TMonitorProc& monitor) {
    constexpr int kCountPlace = 4;
    Concatenation joined(target);
    int count = 0;
    monitor.Start(int(sources.size()));
    for (const TStringNomFitx& source : sources) {
        TParserDBF table;
        OpenSourceTable(table, source);
        const long long from = &source == &sources[0] ? 0 : table.HeaderSize();
        // The first source brings its header along, the others only their rows: with a header of
        // 97 bytes and 10 rows of 20, the first gives 297 bytes and a later one 200. The sources'
        // end marks stay behind.
        joined.Append(source, from,
                      table.HeaderSize() - from + int64_t{table.Numero()} * table.RecordLength(), monitor);
        count += table.Numero();
    }
    joined.out << kEndOfTable;
    // The copied header still has the first table's row count, which the sum replaces. The end
    // mark has to be written before this, as the writing place moves.
    joined.out.Posicionate(kCountPlace);
    joined.out << count;
    joined.Finish();
}

void UnificaArchivosDBF(const FileNames& sources, const TStringNomFitx& target, TMonitorProc& monitor) {
    PartialFile partial(target);
    TParserDBF joined;
    // All the headers are checked before anything is created or copied.
    for (const TStringNomFitx& source : sources) {
        TParserDBF table;
        OpenSourceTable(table, source);
        if (&source == &sources[0]) joined.ImportaHeader(table);
        // "The columns of %s don't fit the tables that it is joined with."
        if (!joined.CompatibleHeader(table)) FailJob(WithNames(PtrIdiomaDef->Fendrilo[23038], source));
    }
    if (DString error; !joined.Crea(partial.name, error)) FailJob(error);
    for (const TStringNomFitx& source : sources) {
        TParserDBF table;
        OpenSourceTable(table, source);
        joined.VinculaHeaders(table);
        monitor.Start(table.Numero());
        for (int row = 0; row < table.Numero(); row++, Advance(monitor))
            if (!joined.CopiaRegistroVinculado(table, row)) FailWriting(target);
    }
    if (!joined.Cierra()) FailWriting(target);
    partial.Finish();
}

}  // namespace

void MakeIfOutdated(const TStringNomFitx& target, const FileNames& sources,
                    const std::function<void()>& make) {
    DString now, then;
    for (const TStringNomFitx& source : sources)
        now << source << '\t' << TFitxUtils::Tamanyo_Archivo_b(source) << '\t'
            << last_write_time(PathOf(source)).time_since_epoch().count() << '\n';
    const TStringNomFitx record = DString(target) << ".sources";
    if (Exists(target) && ReadText(record, then) && then == now) return;
    // Goes before the making: if that fails, no old record can vouch for what is left, and the
    // next call makes the target again.
    TFitxUtils::Delete_File(record);
    make();
    // `now` dates from before the making, so a source that changed meanwhile counts as outdated
    // next time.
    WriteText(record, now);
}

void JoinShapes(const FileNames& sources, const TStringNomFitx& target, TMonitorProc& monitor) {
    ShapeWriter joined(target);
    monitor.Start(int(sources.size()));
    for (const TStringNomFitx& source : sources) {
        TMonitorProcHijo copying(&monitor, 1);
        // A file of no bytes fails here, while one with a header and no records passes and adds
        // nothing.
        RequireContent(source);
        joined.Append(source, copying);
    }
    joined.Finish();
}

void JoinTables(const FileNames& sources, const TStringNomFitx& target, bool compatible,
                TMonitorProc& monitor) {
    TParserDBF first;
    OpenSourceTable(first, sources[0]);
    for (const TStringNomFitx& source : sources) {
        TParserDBF table;
        OpenSourceTable(table, source);
        // The first table that differs settles the way for all: a failure, or one warning and the
        // joining by rows.
        if (first.ComparaHeader(table)) continue;
        const DString difference = DString("Headers diferentes en los dbf ") << source;
        if (!compatible) FailJob(difference);
        WarnJob(kCompatibleHeadersWarning, difference);
        return UnificaArchivosDBF(sources, target, monitor);
    }
    Unifica_Archivos(sources, target, monitor);
}

void JoinTexts(const FileNames& sources, const TStringNomFitx& target, TMonitorProc& monitor) {
    Concatenation joined(target);
    monitor.Start(int(sources.size()));
    for (const TStringNomFitx& source : sources) {
        if (joined.out.PosActual64()) joined.out << '\n';  // the last line of the one before may have no end
        joined.Append(source, 0, TFitxUtils::Tamanyo_Archivo_b(source), monitor);
    }
    joined.Finish();
}

bool EsCarpetaAx(const TStringNomFitx& folder) {
    return folder.View().ends_with("ax") || folder.npath().View().ends_with("ax");
}

TStringNomFitx BuscaUltimo(const TStringNomFitx& file) {
    TStringNomFitx newest = file;
    int highest = 0;
    for (const TStringNomFitx& match :
         FilesLike(file.npath(), file.nom_fitx_sinext() << "*." << file.extension())) {
        const DString name = match.nom_fitx_sinext();
        // Compared as numbers, so of roads_2 and roads_10 the latter wins. A name without an
        // underscore counts as 0.
        const int last = name.strchr_inv('_'), number = last < 0 ? 0 : name.SubString(last + 1).atoi();
        // While no number above 0 has come, a match only replaces a file that doesn't exist. With
        // no match at all the given name is returned, existing or not.
        if (number > highest || (!highest && !Exists(newest))) newest = match, highest = number;
    }
    return newest;
}
