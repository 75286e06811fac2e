/*
 * Writes a web page with one table, straight to its file as the cells come in. The columns are
 * declared first with Anyade_Header; then cells are added from left to right and Fin_Linea ends
 * each row; Termina_Fichero closes the markup and Guarda the file. The table's start is held back
 * until the first cell, when the columns' widths can be worked out. Pictures are written or copied
 * once, and later cells refer to the same file.
 */
#include "frames/lists/TPaginaWEBTabla.h"

#include "drawing/bitmaps/TDibIGyMask.h"
#include "elements/TElementoGPS.h"
#include "elements/filetypes/FileNameDialog.h"
#include "files/archives/Zip.h"
#include "files/folders/TFitxUtils.h"
#include "files/folders/TGestorArchivosTemporales.h"
#include "files/translations/TIdiomaDef.h"
#include "geo/colours/TColorIG.h"
#include "settings/TConfig.h"

namespace {

constexpr int kUtf8 = 65001;
constexpr const char* kPictureFolder = "images";

DString Escaped(DString text) {
    // Converted first, because the page declares itself as UTF-8.
    text.ChangeCodepage(kUtf8);
    if (!std::strpbrk(text, "&<>\"")) return text;
    // The & has to be replaced first: after the others, the "&lt;" made from "<" would turn into
    // "&amp;lt;".
    for (const auto& [sign, entity] :
         {std::pair("&", "&amp;"), {"<", "&lt;"}, {">", "&gt;"}, {"\"", "&quot;"}})
        text.Sustituye(sign, entity);
    return text;
}

DString AsAddress(DString path) {
    path.Codifica_String_url(true, false);
    return path;
}

}  // namespace

TPaginaWEBTabla::TPaginaWEBTabla(const char* title, const TStringNomFitx& file, bool temporary)
    : name_(file), temporary_(temporary) {
    // If the file can't be opened, the page can still be filled as usual: Line then writes
    // nothing, and Guarda answers false with the error kept here.
    failed_ =
        !file_.Abre(file, TFicheroZKV::MF_Write | TFicheroZKV::MF_Binary | TFicheroZKV::MF_Safe, &error_);
    Line("<!DOCTYPE html PUBLIC \"http://www.w3.org/TR/xhtml1/DTD/xhtml1-transitional.dtd\">");
    Line("<html>");
    Line("<head>");
    Line("<meta http-equiv=\"Content-Type\" content=\"text/html; charset=utf-8\">");
    Line("<meta name=\"GENERATOR\" content=\"VarnoGPS\">");
    Line(DString("<title>") << Escaped(title) << "</title>");
    Line("</head>");
    Line("<body>");
}

TPaginaWEBTabla::~TPaginaWEBTabla() {
    // Reached with an open file when Guarda wasn't called; it is closed with false, where Guarda
    // passes true.
    if (file_.Abierto()) file_.CierraEx(false);
}

void TPaginaWEBTabla::Line(const DString& markup) {
    // The || stops at the first failure, so after one no more text reaches the file.
    failed_ = failed_ || !file_.PonTokenBin(markup.c_str(), markup.strlen()) || !file_.PonTokenBin("\r\n", 2);
}

void TPaginaWEBTabla::Anyade_Header(const char* name, int weight) { columns_.push_back({name, weight}); }

void TPaginaWEBTabla::BeginTable() {
    // Only the first cell gets past this. Columns must all be declared by then, as their headings
    // and percentages are settled here.
    if (std::exchange(tableBegun_, true)) return;
    int sum = 0;
    for (const THeaderTabla& column : columns_) sum += column.weight;
    Line("<table border=\"1\" cellspacing=\"1\" width=\"100%\" id=\"AutoNumber1\">");
    Line("<tr>");
    for (size_t i = 0; i < columns_.size(); i++) {
        // Weights of 100, 100 and 200 give 25, 25 and 50 percent; three equal ones give 33 each,
        // as fractions are dropped. The max avoids a division by zero when all weights are 0.
        columns_[i].percent = columns_[i].weight * 100 / std::max(sum, 1);
        WriteCell(i, Escaped(columns_[i].name));
    }
    Line("</tr>");
}

void TPaginaWEBTabla::WriteCell(size_t column, const DString& markup) {
    // Cells beyond the last column are dropped.
    if (column >= columns_.size()) return;
    Line(DString("   <td width=\"") << columns_[column].percent << "%\">&nbsp;" << markup << "</td>");
}

void TPaginaWEBTabla::AddCell(const DString& markup) {
    BeginTable();
    // The row is opened by its first cell, so a Fin_Linea without cells leaves no empty row
    // behind.
    if (!items_) Line("<tr>");
    WriteCell(items_++, markup);
}

void TPaginaWEBTabla::Anyade_Item_Tabla(const DString& text) { AddCell(Escaped(text)); }

void TPaginaWEBTabla::AddColour(uint32_t colour) {
    TColorIG shown = colour;
    shown.DescodificaColorSistema();
    // Two digits for each part, as the web's notation needs: 10, 0 and 255 give #0A00FF.
    const DString web = DString().Dsprintf("#%02X%02X%02X", shown.Red(), shown.Green(), shown.Blue());
    AddCell(DString("<span style=\"background:") << web << "\">&nbsp;&nbsp;&nbsp;&nbsp;</span> " << web);
}

void TPaginaWEBTabla::Fin_Linea() {
    if (std::exchange(items_, 0)) Line("</tr>");
}

void TPaginaWEBTabla::Anyade_Linea_Tabla(const DString& line) {
    std::string_view rest = line.View();
    for (size_t column = 0; column < columns_.size(); column++) {
        // With three columns, "a", a tab and "b" give the cells "a", "b" and an empty one. Without
        // a further tab, find answers npos and substr takes all that is left. Texts past the last
        // column are ignored.
        const std::string_view cell = rest.substr(0, rest.find('\t'));
        Anyade_Item_Tabla(DString(cell.data(), int(cell.size()), line.OwnCodepage()));
        // Skips the cell and its tab; the min is for the last cell, which has no tab after it.
        rest.remove_prefix(std::min(cell.size() + 1, rest.size()));
    }
    Fin_Linea();
}

// ---- Pictures

void TPaginaWEBTabla::AddImage(const DString& source, int height, int width) {
    AddCell(DString("<img src=\"") << source << "\" height=\"" << height << "\"  width=\"" << width
                                   << "\" border=\"0\" >");
}

// Where a picture is to be written, under a name that no other one of this page has.
TStringNomFitx TPaginaWEBTabla::NewPicture(const DString& name, DString& source) {
    TStringNomFitx unused = name;
    for (int number = 2; !pictureNames_.insert(unused.c_str()).second; number++) {
        // Starts again from the plain name, so that the endings don't pile up: _2 is followed by
        // _3, not by _2_3.
        unused = name;
        unused.StrcatNom(DString("_") << number);
    }
    // The address is relative, so a saved page can be moved together with its picture folder. A
    // temporary page refers to the bare name.
    source = AsAddress(temporary_ ? DString(unused) : DString(kPictureFolder) << "/" << unused);
    if (temporary_) return GestorArchivosTemporales.Nuevo(unused);
    TStringNomFitx path = name_.Obten_Carpeta();
    TFitxUtils::Crea_Carpeta(path << kPictureFolder);
    return path << unused;
}

bool TPaginaWEBTabla::Anyade_Imagen_Tabla(const TDibIG& picture, DString& error, int highest) {
    // Pictures are known by their address in memory, so one must stay alive while the page is
    // being filled: another at the same address would be shown with the first one's file.
    DString& source = pictureSources_[&picture];
    if (!source.strlen() && !failed_) {
        DString name = picture.nom_fitx.nom_fitx_sinext();
        if (!name.strlen()) name << autonum_bmp++;
        TDibIGyMask symbol;
        symbol.Asigna(picture);
        const TStringNomFitx path = NewPicture(name_.nom_fitx_sinext() << "_" << name << ".png", source);
        // The entry is erased on failure, or the next cell with this picture would refer to a file
        // that wasn't written.
        if (!symbol.Save_BMP(path, TColoresIG::White, error)) return pictureSources_.erase(&picture), false;
    }
    // The height may be negative, hence the abs. Pictures are shrunk in proportion but never
    // enlarged: 200 wide and 100 high with a highest of 50 becomes 100 x 50, while one 32 high
    // stays as it is.
    const int whole = std::abs(picture.Height()), height = std::min(whole, highest);
    AddImage(source, height, picture.Width() * height / std::max(whole, 1));
    return true;
}

// One that lies in an archive is copied out of it. Empty: there is no such picture.
DString TPaginaWEBTabla::SourceOf(const TStringNomFitx& picture) {
    const TZiperReaderT packed(picture, true, true, Config->Directorios.Temporal.d_str());
    if (!packed.abierto)
        return TFitxUtils::Verifica_Existencia_Archivo(picture) ? AsAddress(picture) : DString();
    DString source;
    // The archive's name is part of it, to tell apart pictures of the same name from different
    // archives. If copying fails, the address of the picture itself is used.
    const DString name = packed.zipName.nom_fitx_sinext() << "_" << picture.nom_fitx_ext();
    return TFitxUtils::Copy_File(packed.nom_fitx, NewPicture(name, source)) ? source : AsAddress(picture);
}

void TPaginaWEBTabla::Anyade_Imagen_Tabla(const TStringNomFitx& picture, int height, int width) {
    // An empty answer is remembered too, so a missing picture is looked for once and not again in
    // each row. Its name is then written in place of the image.
    const auto [known, isNew] = fileSources_.try_emplace(picture.c_str());
    if (isNew && picture.strlen() && !failed_) known->second = SourceOf(picture);
    if (known->second.strlen())
        AddImage(known->second, height, width);
    else
        Anyade_Item_Tabla(picture.nom_fitx_sinext());
}

// ---- The end

void TPaginaWEBTabla::Termina_Fichero() {
    // A page that got no cells has no table to close, not even its headings.
    if (tableBegun_) Line("</table>");
    Line("</body>");
    Line("</html>");
}

bool TPaginaWEBTabla::Guarda(DString& error) {
    const bool saved = file_.Abierto() && file_.CierraEx(true, &error_);
    if (!saved) error = error_;
    return saved;
}

bool AskForWebPage(TElementoGPS& element, TStringNomFitx& file) {
    file = element.nombre.nom_fitx_sinext();
    if (!file.strlen()) {  // all tracks, or a waypoint
        DString name;
        element.Nom__Elemento(name);
        // A slash in the name would be taken for a folder.
        name.Sustituye('/', '-');
        file = name;
    }
    // Without any name, the dialog opens with none proposed rather than with a bare ".html".
    if (file.strlen()) file = DString(file) << ".html";
    return Get_Nombre_Archivo(TA_Html, file, GNA_Guardar, PtrIdiomaDef->Menu[51]);  // "Save as a web page"
}
