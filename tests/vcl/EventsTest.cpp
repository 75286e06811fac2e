/*
 * Checks how control events reach handlers of different signatures and how toolkit mouse and key
 * events are turned into them. Listener writes each call with its numbers as one line of text, and
 * the fixture binds its methods to a label at run time. The tests then either call DoEvent
 * directly with a parameter record or send wx events to the label, which needs Show first because
 * only then does it have a window. Heard hands over the lines and empties the list, so each
 * comparison covers what came since the last one.
 */
#include "support/WithWindows.h"
#include "vcl/controls/TextControls.h"

namespace {

// Notes what its handlers get.
class Listener : public TvclObject {
public:
    std::vector<std::string> heard;
    // Turns the answers round: Context reports the event as handled, Query says no, and Key sets
    // the key to 0, which swallows it.
    bool refuse = false;

    void Simple(TvclObject* sender) { heard.push_back(sender ? "simple" : "nobody"); }
    void Other(TvclObject*) { heard.push_back("other"); }
    void Close(TvclObject*, TCloseAction& a) { a = TCloseAction::Close, heard.push_back("close"); }
    void Drop(TvclObject*, TvclObject* source, int x, int y) { Note("drop", source ? 1 : 0, x, y); }
    void Change(TvclObject*, TListItem* item, TItemChange) { Note("change", item ? 1 : 0); }
    void Context(TvclObject*, const TPointIG& p, bool& handled) {
        Note("context", p.x, p.y), handled = refuse;
    }
    void Query(TvclObject*, bool& accept) { Note("query", accept), accept = !refuse; }
    void Down(TvclObject*, TMouseButton b, TShiftState s, int x, int y) {
        // Keeps the three low bits of the state, where the left button shows as 1 and the right
        // one as 2; Move and Key note the whole state.
        Note("down", b, static_cast<int>(s & 7), x, y);
    }
    void Up(TvclObject*, TMouseButton b, TShiftState s, int x, int y) {
        Note("up", b, static_cast<int>(s & 7), x, y);
    }
    void Move(TvclObject*, TShiftState s, int x, int y) { Note("move", static_cast<int>(s), x, y); }
    void Key(TvclObject*, unsigned short& key, TShiftState s) {
        Note("key", key, static_cast<int>(s));
        if (refuse) key = 0;
    }
    void Wheel(TvclObject*, TShiftState, int turn, TPointIG&, bool& handled) {
        Note("wheel", turn), handled = true;
    }
    void Draw(TControl* control, int index, const TRectIG& r, TOwnerDrawState s) {
        Note("draw", control ? 1 : 0, index, r.right, s);
    }
    void Text(TvclObject*, int column, int row, DString text) {
        heard.push_back(text.c_str()), Note("cell", column, row);
    }
    void Compare(TvclObject*, TListItem*, TListItem*, int, int& result) { result = -1; }
    // Its parameter list is one that DoEvent does not serve, so hearing "never" would fail the
    // test.
    void Resize(TvclObject*, int&, int&, bool&) { heard.push_back("never"); }

private:
    // Appends each number after a space: Note("drop", 1, 3, 4) gives "drop 1 3 4". The cast lets
    // bools and enums print as integers.
    void Note(std::string what, auto... numbers) {
        ((what += " " + std::to_string(static_cast<int>(numbers))), ...);
        heard.push_back(what);
    }
};

using testing::ElementsAre;

class EventsTest : public WithWindows {
protected:
    Listener o;
    TLabel control;

    void Bind(eTipoEventos kind, const UEventFuncts& method) { control.AddEvent_RunTime(&o, method, kind); }
    std::vector<std::string> Heard() { return std::exchange(o.heard, {}); }

    // The label as a window of 100 by 50 pixels.
    void Show() {
        // Goes through the wxStaticText base to reach the toolkit's own two-step Create.
        wxStaticText* window = &control;
        window->Create(wxTheApp->GetTopWindow(), wxID_ANY, "x", {5, 5}, {100, 50}, wxST_NO_AUTORESIZE);
    }
    // True when the toolkit would go on with it.
    bool Mouse(const wxEventTypeTag<wxMouseEvent>& type, int x = 10, int y = 10, int turn = 0) {
        wxMouseEvent e(type);
        e.SetEventObject(&control);
        e.SetX(x), e.SetY(y);
        e.m_wheelRotation = turn;
        // HandleWindowEvent gives true when a handler took the event and did not skip it, hence
        // the negation.
        return !control.HandleWindowEvent(e);
    }
    bool Key(int code, const wxEventTypeTag<wxKeyEvent>& type = wxEVT_KEY_DOWN) {
        wxKeyEvent e(type);
        e.SetEventObject(&control);
        e.m_keyCode = code;
        // Wider than 16 bits on purpose: the key-up handler gets the low part, 0xFF52, which is
        // the 65362 expected below.
        e.m_rawCode = 0x1FF52;
        e.SetControlDown(true);
        return !control.HandleWindowEvent(e);
    }
};

TEST_F(EventsTest, HandlersGetWhatTheirParametersAskFor) {
    Bind(eOnClick, &Listener::Simple);
    Bind(eOnClick, &Listener::Other);  // the first one counts
    Bind(eOnClose, &Listener::Close);
    Bind(eOnDragDrop, &Listener::Drop);
    Bind(eOnChange, &Listener::Change);
    Bind(eOnCloseQuery, &Listener::Query);
    Bind(eOnDrawItem, &Listener::Draw);
    Bind(eOnSetEditText, &Listener::Text);
    Bind(eOnCompare, &Listener::Compare);
    Bind(eOnCanResize, &Listener::Resize);
    TwxvclEventParams p;
    p.Source = &o;
    p.X = 3, p.Y = 4, p.Index = 5, p.DrawState = 1;
    p.Rect = {0, 0, 6, 6};
    p.Text = "abc";
    // Starts as false, yet the query handler hears 1 and the value ends as true, so DoEvent sets
    // it before it asks.
    p.Accept = false;
    EXPECT_TRUE(control.DoEvent(eOnClick));
    EXPECT_TRUE(control.DoEvent(eOnClose, nullptr, &p));
    EXPECT_TRUE(control.DoEvent(eOnDragDrop, nullptr, &p));
    EXPECT_TRUE(control.DoEvent(eOnChange));
    EXPECT_TRUE(control.DoEvent(eOnCloseQuery, nullptr, &p));
    EXPECT_TRUE(p.Accept);
    // The handler does run, as "draw 0 5 6 1" shows; the result is false all the same. For
    // eOnCanResize below, false comes with no call at all.
    EXPECT_FALSE(control.DoEvent(eOnDrawItem, nullptr, &p));
    EXPECT_TRUE(control.DoEvent(eOnSetEditText, nullptr, &p));
    EXPECT_TRUE(control.DoEvent(eOnCompare, nullptr, &p));
    EXPECT_EQ(p.Compare, -1);
    EXPECT_FALSE(control.DoEvent(eOnCanResize, nullptr, &p));
    EXPECT_FALSE(control.DoEvent(eOnCloseQuery));  // needs its parameters
    EXPECT_FALSE(control.DoEvent(eOnTimer));       // nobody hears it
    EXPECT_THAT(Heard(), ElementsAre("simple", "close", "drop 1 3 4", "change 0", "query 1", "draw 0 5 6 1",
                                     "abc", "cell 3 4"));
}

TEST_F(EventsTest, AHandlerOfAnotherClassIsNotCalled) {
    // The method belongs to Listener but the object is a label, so the call must be refused and
    // not made on the wrong type.
    control.AddEvent_RunTime(&control, &Listener::Simple, eOnClick);
    EXPECT_FALSE(control.DoEvent(eOnClick));
    // A handler known only by its name from the description makes the event count as present, but
    // there is no method to run.
    control.DfmData.AddEvent(eOnTimer, "Later");
    EXPECT_TRUE(TOnEventMng(&control, eOnTimer));
    EXPECT_FALSE(control.DoEvent(eOnTimer));
}

TEST_F(EventsTest, AClickStaysWhereItBegan) {
    Show();
    Bind(eOnClick, &Listener::Simple);
    Bind(eOnMouseDown, &Listener::Down);
    Bind(eOnMouseUp, &Listener::Up);
    Bind(eOnMouseMove, &Listener::Move);
    Bind(eOnDblClick, &Listener::Other);
    EXPECT_TRUE(Mouse(wxEVT_LEFT_DOWN, 60, 20));
    Mouse(wxEVT_MOTION, 61, 20);
    // A release 15 pixels from the press still makes a click; at 76, which is 16 away, only the
    // release is heard. The click comes after the mouse-up handler.
    EXPECT_TRUE(Mouse(wxEVT_LEFT_UP, 75, 20));
    Mouse(wxEVT_MOTION, 61, 20);
    EXPECT_THAT(Heard(),
                ElementsAre("down 0 1 60 20", "move 1 61 20", "up 0 1 75 20", "simple", "move 0 61 20"));
    Mouse(wxEVT_LEFT_DOWN, 60, 20);
    Mouse(wxEVT_LEFT_UP, 76, 20);
    EXPECT_THAT(Heard(), ElementsAre("down 0 1 60 20", "up 0 1 76 20"));
    Mouse(wxEVT_LEFT_DCLICK);
    // The release that ends a double click brings neither a mouse-up nor a click.
    Mouse(wxEVT_LEFT_UP);
    EXPECT_THAT(Heard(), ElementsAre("other"));
}

TEST_F(EventsTest, ALabelIsClickedAnywhere) {
    Show();
    Bind(eOnClick, &Listener::Simple);
    // Far from the short text "x" but inside the 100 by 50 window, which is what counts.
    Mouse(wxEVT_LEFT_DOWN, 90, 40);
    Mouse(wxEVT_LEFT_UP, 90, 40);
    EXPECT_THAT(Heard(), ElementsAre("simple"));
}

TEST_F(EventsTest, ARightClickAsksForTheMenuOnce) {
    Show();
    o.refuse = true;
    Bind(eOnMouseUp, &Listener::Up);
    control.AddEvent_RunTime(&o, &Listener::Context, eOnContextPopup);
    Mouse(wxEVT_RIGHT_DOWN, 30, 20);
    Mouse(wxEVT_RIGHT_UP, 31, 20);
    EXPECT_THAT(Heard(), ElementsAre("up 2 2 31 20", "context 31 20"));
    Mouse(wxEVT_RIGHT_DOWN, 30, 20);
    // Twenty pixels from the press, so no menu is asked for; one pixel, as above, is still taken
    // as a right click in place.
    Mouse(wxEVT_RIGHT_UP, 50, 20);
    EXPECT_THAT(Heard(), ElementsAre("up 2 2 50 20"));

    // A real one: the toolkit asks by itself, when the button goes down.
    Wait(200);
    PressAt(control, wxMOUSE_BTN_RIGHT);
    ASSERT_TRUE(WaitUntil([&] { return o.heard.size() >= 2; }));
    // Gives a second request time to arrive. The list must hold just two lines, so the release
    // must not ask again after the toolkit did.
    Wait();
    EXPECT_THAT(Heard(), ElementsAre(testing::StartsWith("context"), testing::StartsWith("up 2")));
}

TEST_F(EventsTest, KeysAndWheelAreTranslated) {
    Show();
    Bind(eOnKeyDown, &Listener::Key);
    // Binding the same event again adds no second call: each press below is heard once.
    Bind(eOnKeyDown, &Listener::Key);
    Bind(eOnKeyUp, &Listener::Key);
    Bind(eOnMouseWheel, &Listener::Wheel);
    EXPECT_TRUE(Key(WXK_UP));
    EXPECT_TRUE(Key('A'));
    EXPECT_TRUE(Key(WXK_NONE));                                      // a Cyrillic letter
    for (const int sign : {'.', '\'', '('}) EXPECT_TRUE(Key(sign));  // no Delete and no arrows
    EXPECT_TRUE(Key(WXK_NUMPAD_ENTER));
    o.refuse = true;
    EXPECT_FALSE(Key(WXK_NUMPAD_PAGEDOWN));
    EXPECT_FALSE(Key(WXK_UP, wxEVT_KEY_UP));
    // The second number, 256, is the Ctrl key that Key sets on every event. Keys come as Windows
    // codes, such as 38 for Up and 34 for Page Down, and those without a translation as 0.
    EXPECT_THAT(Heard(), ElementsAre("key 38 256", "key 65 256", "key 0 256", "key 0 256", "key 0 256",
                                     "key 0 256", "key 13 256", "key 34 256", "key 65362 256"));
    // Turns smaller than a notch grow to a whole one with their sign, so 40 gives 120 and -40
    // gives -120. A turn of 0 counts as -120, and 240 stays as it is.
    for (const int turn : {40, -40, 0, 240}) EXPECT_FALSE(Mouse(wxEVT_MOUSEWHEEL, 1, 1, turn));
    EXPECT_THAT(Heard(), ElementsAre("wheel 120", "wheel -120", "wheel -120", "wheel 240"));
}

TEST_F(EventsTest, TheMouseCaptureEndsWithItsControl) {
    Show();
    SetCaptureControl(&control);
    SetCaptureControl(&control);
    EXPECT_TRUE(control.HasCapture());
    TControl without(nullptr);
    // A control without a window cannot take the mouse, so the label keeps it.
    SetCaptureControl(&without);
    EXPECT_EQ(GetCaptureControl(), &control);
    SetCaptureControl(nullptr);
    EXPECT_FALSE(control.HasCapture());
    auto* other = new TLabel;
    static_cast<wxStaticText*>(other)->Create(wxTheApp->GetTopWindow(), wxID_ANY, "y");
    SetCaptureControl(other);
    // Deleting the holder must also clear the stored control, or GetCaptureControl would return a
    // dangling pointer.
    delete other;
    EXPECT_EQ(GetCaptureControl(), nullptr);
}

}  // namespace
