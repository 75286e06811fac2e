#pragma once
#include "vcl/forms/Forms.h"

class TButton;
class TListBox;
struct TVectorTracksDisp;

// Asks which of a device's tracks is to be downloaded.
class TForm_Select_Track_Descargar : public TForm {
public:
    explicit TForm_Select_Track_Descargar(TControl* owner = nullptr) : TForm(owner) { Create_wx(); }
    void DeclareControls() override;

    static constexpr int kAll = -1, kCancelled = -2;
    void Ejecuta(int& answer, const TVectorTracksDisp& tracks);  // a track's Numero, or one of these

    TListBox* ListBoxTracks = nullptr;
    TButton* BotDescargarTodos = nullptr;

private:
    void BotDescargarClick(TvclObject*);
    void BotDescargarTodosClick(TvclObject*);

    bool all_ = false;
};
