#include "dialogs/photos/TForm_wizard_fotos.h"

#include <algorithm>

#include "base/threads/TProcesosLentos.h"
#include "charts/photos/TFotos.h"
#include "dialogs/FormFields.h"
#include "drawing/IDCPaintBox.h"
#include "drawing/symbols/TCacheBMP.h"
#include "elements/filetypes/TElemsIO.h"
#include "files/translations/FirstLines.h"
#include "files/translations/TIdiomaDef.h"
#include "tracks/TVolGPS.h"
#include "vcl/TTimer.h"
#include "vcl/controls/Buttons.h"
#include "vcl/controls/TextControls.h"
#include "vcl/painting/TPaintBox.h"
#include "vcl/toolkit/DesktopTheme.h"

namespace {

bool func_unir(void* run, DString&, TMonitorProc* monitor) {
    unir(*static_cast<TDades*>(run), monitor);
    return true;
}

DString ClockText(const TTemps& time) {
    DString text;
    time.A_str_Hora(text, true, true, true, false);
    return text;
}

DString DateText(const TTemps& time) {
    DString text = PtrIdiomaDef->Vuelos[102];  // "No date"
    if (time.Es_Valido()) time.A_str_dd_mm_aaaa_hora(text);
    return text;
}

DString ZoneText(const TDifTemps& ahead) {
    DString text;
    ahead.A_str_Hora(text, true, true, false, false);
    return DString(ahead < 0 ? "" : "+") << text;
}

// By the clocks of that day, or of the track's own zone.
TTempsLocal LocalTime(const TVolGPS& track, const TTempsUTC& moment) {
    return track.hora_local_fijada ? TTempsLocal(moment, track.hora_local) : TTempsLocal(moment);
}

// "+02:00": the user can't know which zone the track has, mostly the computer's. "+01:00/+02:00" when the
// photos of a long track were taken in winter and in summer.
DString ZonesOf(const TDades& run) {
    const TVolGPS& track = *run.track;
    DString text = ZoneText(-track.Hora_Local_Vol());
    TTempsUTC taken;
    for (const TFoto* photo : run.photos) {
        if (track.hora_local_fijada || !run.WhenTaken(*photo, taken)) continue;
        const DString zone = ZoneText(LocalTime(track, taken) - taken);
        const bool during = taken >= track.Hora__Salida() && taken <= track.Hora__Llegada();
        if (during && text.strstr(zone) < 0) text << "/" << zone;
    }
    return text;
}

DString Dated(const TFoto& photo, const TDades& run) {
    TTempsUTC taken;
    run.WhenTaken(photo, taken);
    return photo.nombre.nom_fitx_ext() << ": " << DateText(LocalTime(*run.track, taken));
}

// Why some photos were left out; the times show a wrong clock, or the wrong track.
void AddReasons(DString& note, const TDades& run) {
    const auto& texts = PtrIdiomaDef->Fotos;
    if (run.undated) note << "\r\n" << texts[21709] << " " << run.undated;  // "Without a date:"
    if (run.outside.empty()) return;
    std::vector<DString> photos;
    for (const TFoto* photo : run.outside) photos.push_back(Dated(*photo, run));
    // "Taken while nothing was recorded:"
    note << "\r\n\r\n" << texts[21710] << " " << photos.size() << "\r\n" << FirstLines(photos);
    // "The track begins:"
    note << "\r\n\r\n" << texts[21712] << " " << DateText(LocalTime(*run.track, run.track->Hora__Salida()));
    // "The track ends:"
    note << "\r\n" << texts[21713] << " " << DateText(LocalTime(*run.track, run.track->Hora__Llegada()));
}

}  // namespace

TForm_wizard_fotos::TForm_wizard_fotos(TControl* owner) : TForm(owner) {
    Create_wx();
    place_->Checked = true;
    clockRight_->Checked = true;
    difference_->Text = DString("00:00:00");
    ShowPage(Welcome);
}

void TForm_wizard_fotos::DeclareControls() {
    for (int page = 0; page < kPages; page++) Find(pages_[size_t(page)], DString("TabSheet") << page + 1);
    Find(Siguiente, "Siguiente");
    Find(Atras, "Atras");
    Find(attach_, "track");
    Find(place_, "foto");
    Find(clockRight_, "RadioButton3");
    Find(clockWrong_, "RadioButton4");
    Find(clockBehind_, "CheckBox1");
    Find(now_, "Edit1");
    Find(camera_, "Edit3");
    Find(difference_, "MaskEdit1");
    Find(Image, "Image");
    Find(Timer, "Timer");
    DeclareEventVCL(&TForm_wizard_fotos::SiguienteClick, "TForm_wizard_fotos::SiguienteClick");
    DeclareEventVCL(&TForm_wizard_fotos::AtrasClick, "TForm_wizard_fotos::AtrasClick");
    DeclareEventVCL(&TForm_wizard_fotos::TimerTimer, "TForm_wizard_fotos::TimerTimer");
    DeclareEventVCL(&TForm_wizard_fotos::ImagePaint, "TForm_wizard_fotos::ImagePaint");
}

bool TForm_wizard_fotos::Wizard_Importar_Coords_Track_a_Fotos(TVolGPS& track, TFotos& folder) {
    std::vector<TFoto*> photos;
    for (const auto& photo : folder.Photos()) photos.push_back(photo.get());
    return Run(track, std::move(photos));
}

bool TForm_wizard_fotos::Wizard_Importar_Coords_Track_a_Foto(TVolGPS& track, TFoto& photo) {
    attach_->Caption = PtrIdiomaDef->Fotos[19];  // "Attach the photo to the track's point"
    place_->Caption = PtrIdiomaDef->Fotos[20];   // "Give the photo its position"
    return Run(track, {&photo});
}

bool TForm_wizard_fotos::Run(TVolGPS& track, std::vector<TFoto*> photos) {
    run_ = {&track, std::move(photos)};
    attach_->Checked = run_.AnyAttached();  // else they would stay where a wrong clock has put them
    const DString zones = ZonesOf(run_);
    // "Yes, it showed the time of UTC%s"
    clockRight_->Caption = DString().Dsprintf(PtrIdiomaDef->Fotos[10], zones.c_str());
    TTempsUTC now;
    now.Set_Ahora();
    // Who put the clock forward and back has done so since. Else it may keep winter time by now, or that of
    // another zone than the computer's.
    behindUtc_ = zones.strstr("/") >= 0 ? now - TTempsLocal(now) : track.Hora_Local_Vol();
    // "Time now at UTC%s"
    GetVCL_control<TLabel>("Label4")->Caption =
        DString().Dsprintf(PtrIdiomaDef->Fotos[0], ZoneText(-behindUtc_).c_str());
    ShowPage(Welcome);
    return Ask();
}

void TForm_wizard_fotos::ShowPage(Page page) {
    page_ = page;
    for (int i = 0; i < kPages; i++) pages_[size_t(i)]->Visible = i == page;
    Atras->Visible = page != Welcome;
    // "Finish", "Next"
    Siguiente->Caption = page == Ready ? PtrIdiomaDef->Fotos[15] : PtrIdiomaDef->Windows[9];
    Timer->Enabled = page == Clock;
    if (page != Clock) return;
    Actu_Hora();
    difference_->SetFocus();
    difference_->SelectAll();
}

bool TForm_wizard_fotos::Actu_Hora() {
    TTempsUTC moment;
    moment.Set_Ahora();
    const TTempsLocal now(moment, behindUtc_);
    TDifTemps typed;
    const bool read = typed.Lee_Hora(DString(difference_->Text));
    const double offset = clockBehind_->Checked ? typed.segs : -typed.segs;
    run_.offset = offset;
    now_->Text = ClockText(now);
    camera_->Text = read ? ClockText(now - offset) : DString();
    return read;
}

void TForm_wizard_fotos::SiguienteClick(TvclObject*) {
    if (page_ == Ready) return Geotag();
    if (page_ == Actions && !attach_->Checked && !place_->Checked) return;
    if (page_ == Clock && !Actu_Hora()) return void(forms::Refuse(*difference_));
    ShowPage(page_ == ClockQuestion && !clockWrong_->Checked ? Ready : Page(page_ + 1));
}

void TForm_wizard_fotos::AtrasClick(TvclObject*) {
    if (page_ != Welcome) ShowPage(page_ == Ready && !clockWrong_->Checked ? ClockQuestion : Page(page_ - 1));
}

// It changes elements of the tree, and reads no file: so it stays on the main thread.
void TForm_wizard_fotos::Geotag() {
    const auto& texts = PtrIdiomaDef->Fotos;
    run_ = {run_.track, run_.photos, run_.offset};
    run_.attach = attach_->Checked;
    run_.place = place_->Checked;
    if (!clockWrong_->Checked) run_.offset = {};
    // Who chose a single one means it.
    const auto placed = std::ranges::count_if(run_.photos, &TFoto::Tiene_Coordenadas);
    if (run_.place && placed && run_.photos.size() > 1) {
        // "Photos that have a position already: %d. Replace it, too?"
        const DString question = DString().Dsprintf(texts[21714], int(placed));
        const int answer =
            ElemsIO.MessageBoxIO(question, PtrIdiomaDef->ProgramName(), MB_YesNoCancel | MB_Question);
        if (answer == ANSWER_Cancel) return;
        run_.keepPlaces = answer == ANSWER_No;
    }
    DString error;
    // "Placing the photos..."
    if (!Ejecuta_Proceso_Lento(func_unir, &run_, error, texts[8], PtrIdiomaDef->ProgramName(), false))
        forms::ShowError(error);
    DString note(texts[41]);  // "Done."
    // "Photos:", "Placed:"
    note << "\r\n\r\n" << texts[42] << " " << run_.photos.size() << "\r\n" << texts[43] << " " << run_.placed;
    note << "\r\n" << texts[44] << " " << run_.attached;  // "Attached to the track:"
    AddReasons(note, run_);
    forms::ShowNote(note);
    if (run_.placed || run_.attached || run_.outside.empty()) return Finish();
    clockWrong_->Checked = true;  // the likeliest reason
    ShowPage(Clock);
}

void TForm_wizard_fotos::ImagePaint(TvclObject*) {
    IDCPaintBox dc(Image);
    dc.Clear(CurrentTheme.panel);
    if (const TDibIG* picture = CacheBMP->Carga_DIB_symbols_internal("wizard_photos.png"))
        dc.StretchDIBits_Transparent(picture->RectRot(), picture->RectRot(), *picture);
}
