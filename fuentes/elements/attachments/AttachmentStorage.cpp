// Attachments in files: the lines of waypoint and track files, and the two forms of element streams.
#include "drawing/bitmaps/TDibIGyMask.h"
#include "elements/attachments/TContenedor.h"
#include "elements/filetypes/FileTypes.h"
#include "elements/filetypes/TFicheroStreamElementoGPS.h"
#include "files/TFicheroZKV.h"
#include "files/folders/SafePaths.h"
#include "files/markup/TGestorXML.h"
#include "settings/TConfig.h"

namespace {

constexpr const char* kLineEnd = "\r\n";
// Reading accepts all of these; the writers here use only the last four. Case matters, hence both
// "A " and "a ".
constexpr std::string_view kLinePrefixes[] = {"LVARNOGPSTRA", "LXVG     TRA", "LXVG     TTA", "A ", "a "};

enum RecordField { FIELD_Path, FIELD_HasDetails, FIELD_Kind, FIELD_Action, FIELD_Comment };
constexpr int kMostRecordFields = 20;
enum OziField { OZI_Attachment = 21, OZI_ProximityFile = 22, OZI_ProximitySymbol = 23 };

constexpr int kBinaryForm = 2;
constexpr int kFirstVersionInUtf8 = 5, kFirstVersionWithExtensions = 8;
constexpr unsigned kMostStoredFiles = 65535;
// The count is written as a single unsigned char.
constexpr size_t kMostStoredExtensions = 254;
constexpr int kUtf8 = 65001, kLatin1 = 1;

// "," ends the path and "#" begins the marker.
DString EscapedPath(DString path) {
    path.Sustituye(",", "%2C");
    if (!path.View().starts_with("http") || path.strstr("://") < 0) path.Sustituye("#", "%23");
    return path;
}

// The short form ",0" stands for no comment and the default kind. Otherwise ",1" is followed by
// kind, action and comment, in the order of RecordField.
void AppendDetails(DString& out, const TFitxCont& file) {
    if (!file.comentario.strlen() && file.tipo_fitx == TipoCont_Default) {
        out << ",0";
        return;
    }
    DString comment = file.comentario;
    // Done on a copy, since a bare comma or line break would split the record.
    comment.CodificaComasRet();
    out << ",1," << int(file.tipo_fitx) << "," << file.accion << "," << comment;
}

void AppendLine(DString& out, const char* prefix, const DString& record) {
    out.AddCommaSical(kLineEnd);
    out << prefix << record;
}

using LineFormat = void (*)(DString&, const DString&, bool);

void AppendLines(DString& out, LineFormat format, bool capital, const TStringNomFitx& written,
                 const TFitxCont* first, const VectorP<TFitxCont>& files) {
    // Each record is made relative to the written file before the format adds its prefix.
    const auto append = [&](const TFitxCont& file) {
        DString record;
        file.Guarda(record, written);
        format(out, record, capital);
    };
    if (first) append(*first);
    for (const TFitxCont& file : files) append(file);
}

// Writing and reading must agree on this: UTF-8 from version 5 on, Latin-1 before.
int CodepageOf(const TFicheroStreamElementoGPS& s) {
    return s.version >= kFirstVersionInUtf8 ? kUtf8 : kLatin1;
}

void WriteText(TFicheroStreamElementoGPS& s, DString text) {
    text.ChangeCodepage(CodepageOf(s));
    *s.fichero << text;
}

DString ReadText(TFicheroStreamElementoGPS& s) {
    DString text;
    *s.fichero >> text;
    text.SetCodepage(CodepageOf(s), 0);
    return text;
}

bool Corrupted(TFicheroStreamElementoGPS& s) {
    s.error = "Error, corrupted file, TContenedor::LeeStream";
    return false;
}

}  // namespace

// ---- Lines

void FormatStr_TRK(DString& out, const DString& record, bool capital) {
    AppendLine(out, capital ? "A " : "a ", record);
}

void FormatStr_IGC(DString& out, const DString& record, bool capital) {
    AppendLine(out, capital ? "LXVG     TTA" : "LXVG     TRA", record);
}

// A name "a,b.txt" with marker "x", no comment and the default kind gives "a%2Cb.txt#x,0".
// Config's macros are tried only when the path can't be shortened against the written file.
void TFitxCont::Guarda(DString& out, const TStringNomFitx& written) const {
    TStringNomFitx path = nombre;
    if (!path.Quita_Path_ifposible(written)) Config->Codifica_MacrosVarnoGPS(path);
    out << EscapedPath(path);
    if (marcador.strlen()) {
        DString marker = marcador;
        marker.Sustituye(",", "%2C");
        out << "#" << marker;
    }
    AppendDetails(out, *this);
}

void TContenedor::Guarda_TRK(DString& out, bool capital, const TStringNomFitx& written,
                             const TFitxCont* first) const {
    AppendLines(out, FormatStr_TRK, capital, written, first, fitxers);
}

void TContenedor::Guarda_IGC(DString& out, bool capital, const TStringNomFitx& written,
                             const TFitxCont* first) const {
    AppendLines(out, FormatStr_IGC, capital, written, first, fitxers);
}

void TContenedor::Guarda_WPT(TFicheroZKV& file) {
    for (const TFitxCont& attached : fitxers) {
        TStringNomFitx path = attached.nombre;
        path.Quita_Path_ifposible(file.Nombre());
        DString line = DString("a ") << EscapedPath(path);
        AppendDetails(line, attached);
        file.fprintf("%s%s", line.c_str(), kLineEnd);
    }
    // Each extension follows the attachments as XML between a line "e" and a line "ee".
    if (!extensiones) return;
    for (TExtensionGPXcont& extension : *extensiones) {
        const TItemXML* item = extension.Item();
        if (!item) continue;
        file.fprintf("e%s", kLineEnd);
        TGestorXML().GuardaItem(file, *item, 0);
        file.fprintf("ee%s", kLineEnd);
    }
}

bool TContenedor::LeeStr(const DString& record) {
    const TPalabrasStr fields(record, ",", kMostRecordFields, true);
    // The entry is already in the list; everything below fills it in place.
    TFitxCont& file = *Anyade_Archivo(fields[FIELD_Path], nullptr, TipoCont_Default);
    file.nombre.Saca_Espacios_AntesDespues();
    if (DString path; file.nombre.Separa_en_Dos_Por(path, file.marcador, '#')) {
        file.nombre = path;
        file.marcador.Sustituye("%2C", ",");
    }
    // The name is first tried as it stands, since a file may really have "%2C" in its name. Only
    // if that fails and something was decoded is it looked for again. The sum makes both
    // replacements run; with || the second would be skipped after a success of the first.
    if (!FindAgain(file.nombre) && file.nombre.Sustituye("%2C", ",") + file.nombre.Sustituye("%23", "#") > 0)
        FindAgain(file.nombre);
    if (std::atoi(fields[FIELD_HasDetails]) > 0) {
        file.tipo_fitx = ETiposFitxCont(std::atoi(fields[FIELD_Kind]));
        if (file.tipo_fitx == TipoCont_Logo_Unknown) file.tipo_fitx = TipoCont_Default;  // its disk was away
        file.accion = std::atoi(fields[FIELD_Action]);
        file.comentario = fields[FIELD_Comment];
        file.comentario.DescodificaComasRet();
    }
    return true;
}

// False means that the line has no attachment prefix. "LXVG     TRAphoto.jpg,0" passes
// "photo.jpg,0" on to LeeStr.
bool TContenedor::Lee_Linea_WPT_TRK_IGC(const DString& line) {
    for (const std::string_view prefix : kLinePrefixes) {
        if (!line.View().starts_with(prefix)) continue;
        DString record = line.SubString(int(prefix.size()));
        record.Elimina_Caracter('\r');
        record.Elimina_Caracter('\n');
        return LeeStr(record);
    }
    return false;
}

bool TContenedor::Lee_Linea_WPT_Ozi(VectorS<DString>& fields) {
    // A missing or empty field adds nothing and gives null.
    const auto add = [&](OziField i) {
        return fields.Existe(i) && fields[i].strlen() ? Anyade_Archivo(fields[i], nullptr, TipoCont_Default)
                                                      : nullptr;
    };
    if (TFitxCont* symbol = add(OZI_ProximitySymbol)) FindAgain(symbol->nombre);
    add(OZI_ProximityFile);
    if (TFitxCont* file = add(OZI_Attachment)) file->accion = ATTACHMENT_Open;
    // Tells whether the container holds attachments at all, including those from before this line.
    return fitxers.Numero() > 0;
}

// ---- Streams

DString StoredAttachmentName(const TStringNomFitx& path) {
    TStringNomFitx name = path.nom_fitx_ext();
    DString error;
    if (!path.es_extension("jpg") && TDibIGyMask().Lee(path, error))
        name.Cambia_Ext("vbmp");
    else if (TipoExtension(path, OBJ_Attachments, TA_None, true) == OBJ_TextFile)
        name.Cambia_Ext("txt");
    return name;
}

bool TContenedor::GravaStream(TFicheroStreamElementoGPS& s) {
    if (s.formato == kBinaryForm) return WriteBinary(s);
    DString lines;
    Guarda_TRK(lines, false, {}, nullptr);
    // Passed through "%s" because the lines hold escapes such as "%2C", which a format string
    // would interpret.
    return s.fichero->fprintf("%s", lines.c_str()) >= 0;
}

bool TContenedor::LeeStream(TFicheroStreamElementoGPS& s) {
    if (s.formato == kBinaryForm) return ReadBinary(s);
    DString text;
    s.fichero->Lee_Todo_Str(text);
    const TPalabrasStr lines(text, kLineEnd);
    constexpr int kPrefixLength = 2;
    // Two characters are cut from each line without a check, which fits the "a " that GravaStream
    // writes: "a x.jpg,0" gives "x.jpg,0".
    for (int i = 0; i < lines.Numero; i++) LeeStr(DString(lines[i]).SubString(kPrefixLength));
    return true;
}

// The order of the values is the format, and ReadBinary takes them in the same order: count, then
// comment, name, kind and action of each, then the extensions.
bool TContenedor::WriteBinary(TFicheroStreamElementoGPS& s) {
    TFicheroZKV& out = *s.fichero;
    // Gaps must be closed before the count is written, so that it matches the entries that follow.
    fitxers.Compacta(false);
    out << fitxers.Numero();
    for (const TFitxCont& file : fitxers) {
        WriteText(s, file.comentario);
        DString stored = StoredAttachmentName(file.nombre);
        // Attachments from different folders may share a name, but in the stream each needs its
        // own.
        s.MakeStoredNameUnique(file.nombre, stored);
        WriteText(s, stored);
        out << static_cast<signed char>(file.tipo_fitx) << static_cast<signed char>(file.accion);
        s.Adjunta_Archivo(file.nombre);
    }
    // Older versions end here; ReadBinary stops at the same point.
    if (s.version < kFirstVersionWithExtensions) return true;

    std::vector<const TItemXML*> items;
    if (extensiones)
        for (TExtensionGPXcont& extension : *extensiones)
            if (items.size() < kMostStoredExtensions && extension.Item()) items.push_back(extension.Item());
    out << static_cast<unsigned char>(items.size());
    for (const TItemXML* item : items) {
        DString xml;
        if (!TGestorXML().Guarda_aStr(xml, *item, s.error)) return false;
        // The length goes first because the XML is stored as raw bytes, and the reader needs it to
        // know where they end.
        out << xml.strlen();
        out.PonTokenBin(xml.c_str(), xml.strlen());
    }
    return true;
}

bool TContenedor::ReadBinary(TFicheroStreamElementoGPS& s) {
    TFicheroZKV& in = *s.fichero;
    unsigned files = 0;
    in >> files;
    if (files > kMostStoredFiles) return Corrupted(s);
    for (unsigned i = 0; i < files; i++) {
        // Stops a count that promises more entries than the file has.
        if (in.eof()) return Corrupted(s);
        const DString comment = ReadText(s);
        TStringNomFitx path = TStringNomFitx(ReadText(s)).nom_fitx_ext();  // never with folders
        // Taking off the folders leaves ".." as it is, and that would still lead to the parent
        // folder.
        if (path == "..") path = PlainFileName(path.View());
        signed char kind = 0, action = 0;
        in >> kind >> action;
        // The attachment is placed in the folder of the stream's own file, wherever it came from.
        path.Set_Path(s.nom_fitx);
        Anyade_Archivo(path, comment, ETiposFitxCont(kind))->accion = action;
    }
    if (s.version < kFirstVersionWithExtensions) return true;

    unsigned char count = 0;
    in >> count;
    for (int i = 0; i < count; i++) {
        int length = 0;
        in >> length;
        // Checked before the buffer is made: a negative length, or one beyond the bytes left in
        // the file, would ask for a huge string.
        if (length < 0 || length > in.FileSize64() - in.PosActual64()) return Corrupted(s);
        std::string xml(size_t(length), '\0');
        if (!in.LeeTokenBin(xml.data(), length)) return Corrupted(s);
        TItemXML item;
        if (!TGestorXML().Lee_Str(DString(xml.c_str(), length), item, s.error)) return false;
        Remove_HTML_Tags(item);
        AddExtension(item, -1, -1);
    }
    return true;
}
