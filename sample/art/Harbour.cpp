/*
 * Paints the harbour in layers and writes it for three times of day, along with the beams, the
 * open sea and the moon. WriteHarbour paints the land once and passes it to WriteHarbourAt, which
 * lays sea, jetties, near shore and lamplight over the far shore, once per frame of the water. The
 * rope, the lanterns and the light on the quay take their places from the same lamp constants, so
 * they move together when those change.
 */
#include "Harbour.h"

#include <algorithm>
#include <cmath>

#include "Bitmap.h"
#include "Figures.h"
#include "QuayPainting.h"
#include "Seascape.h"
#include "SkyPainting.h"
#include "VillagePainting.h"

namespace {

constexpr int groundTop = 194;
constexpr int lamps[] = {38, 160, 282};
// lampDistance must stay the gap between neighbours in `lamps`, 160 - 38 = 282 - 160 = 122,
// because RopeAt and Lanterns find their place between two lamps by its remainder.
constexpr int lampTop = 158, lampDistance = 122;
constexpr uint32_t lampLight = 0xFFAA54;

const Canvas boat(R"(
            k
            kE
           EkEE
          eEkEEE
          eEkEEEE
         eEEkEEEE
         eEEkEEEEE
        eEEEkEEEEEE
        eEEEkRRRRRR
       eEEEEkEEEEEEE
      eeEEEEkEEEEEEE
      eEEEEEkEEEEEEEE
     eeEEEEEkEEEEEEEE
            k
     k      k
    kjk     k   xx
    kjk     k  cCc
 kkkkkkkkkkkkkkkkkkkkkkk
  RRRRRRRRRRRRRRRRRRRRR
   rRRRRRRRRRRRRRRRRRr
    rrrrrrrrrrrrrrrrr
   ...................
      .............
)");

// How much the lamps and windows show.
double Darkness(Daytime time) { return time == Daytime::Night ? 1 : time == Daytime::Evening ? 0.7 : 0; }

Bitmap PaintFarShore(const Land& land, Daytime time) {
    Bitmap picture = PaintSky(time);
    picture.Draw(0, 0, {land.painting, time});
    for (const auto [x, y, width, height] : land.windows) {
        const bool lit = x < beacon.x - 4 || x > beacon.x + 4;
        // The place of a window decides its Grain, so whatever is lit in the evening, below 179.2,
        // is also lit at night, when the limit is 256. By day the limit is 0 and the windows stay
        // dark.
        if (!lit || Grain(x, y, 77) >= 256 * Darkness(time)) continue;
        picture.Draw(x, y, Bitmap(width, height, 0xFFFFD078));
        picture.Shine({x + width / 2, y + height / 2}, 10, 10, lampLight, 0.5);
    }
    return picture;
}

// The rope hangs from lamp to lamp.
int RopeAt(int x) {
    const double between = static_cast<double>((x - lamps[0]) % lampDistance) / lampDistance;
    // A parabola that sags by 56 / 4 = 14 pixels halfway. At x = 99, `between` is 61 / 122 = 0.5
    // and the rope hangs at 158 + 14 + 14 = 186; at a lamp it is at 172.
    return lampTop + 14 + static_cast<int>(56 * between * (1 - between));
}

std::vector<Spot> Lanterns() {
    std::vector<Spot> spots;
    for (int x = lamps[0] + 15; x < lamps[2]; x += 23) {
        const int next = (x - lamps[0]) % lampDistance;
        // Keeps the lanterns clear of the posts. Of the steps from 53 to 260, only x = 168 is
        // dropped, as it lies just 8 pixels past the middle lamp.
        if (next > 8 && next < lampDistance - 8) spots.push_back({x, RopeAt(x) + 5});
    }
    return spots;
}

// In the evening Mina and her dog look out for the boat.
Canvas PaintNearShore(Daytime time) {
    constexpr std::string_view ground[] = {"eEeeEEeEeeEEeEeeEEeE", "vVVvVvvVvVVvvVvVVvvV", "ggwggrggwggrgggwgrgg"};
    const Canvas tiles = PaintTiles();
    Canvas shore(stageWidth, stageHeight);
    for (int y = groundTop; const std::string_view row : ground) {
        for (int column = 0; const char name : row) {
            // The place of the letter in tileNames is also that of its tile in the strip, so the
            // rows above may use only letters that occur there.
            const int tile = static_cast<int>(tileNames.find(name));
            shore.Stamp(column++ * tileSide, y, tiles.Cut(tile * tileSide, 0, tileSide, tileSide));
        }
        y += tileSide;
    }
    for (int x = lamps[0]; x < lamps[2]; ++x) shore.Put(x, RopeAt(x), ink::outline);
    for (const auto [x, y] : Lanterns()) shore.Stamp(x - 3, y - 4, PaintLantern());
    for (const int x : lamps) shore.Stamp(x - 6, lampTop, PaintLamp());
    shore.Stamp(76, 190, PaintBarrel());
    if (time == Daytime::Evening) {
        shore.Stamp(226, 184, PaintFromBehind(Figure::Mina));
        shore.Stamp(240, 184, PaintFromBehind(Figure::Dog));
    }
    for (const auto [x, y] : {Spot{-14, 222}, {14, 228}, {302, 220}, {276, 227}}) shore.Stamp(x, y, PaintBush());
    const Canvas branch = PaintBranch();
    shore.Stamp(stageWidth - branch.Width() + 24, -6, branch);
    return shore;
}

void LightQuay(Bitmap& picture, double strength) {
    for (const int x : lamps) {
        picture.Shine({x, lampTop + 9}, 28, 28, lampLight, 0.9 * strength);
        picture.Shine({x, 211}, 44, 13, lampLight, strength);
    }
    for (const Spot lantern : Lanterns()) picture.Shine(lantern, 11, 11, 0xFF7846, strength);
}

void WriteHarbourAt(Daytime time, const Land& land) {
    const Bitmap farShore = PaintFarShore(land, time), nearShore(PaintNearShore(time), time);
    // The part of the land that reaches into the band of water. It is drawn again after PaintSea,
    // which would otherwise leave the sea on top of it.
    const Bitmap jetties = Bitmap(land.painting, time).Cut(0, horizon, stageWidth, waterHeight);
    Bitmap water(stageWidth, waterFrames * waterHeight);
    for (int frame = 0; frame < waterFrames; ++frame) {
        Bitmap picture = farShore;
        PaintSea(picture, time, 1.0 * frame / waterFrames);
        picture.Draw(0, horizon, jetties);
        picture.Draw(0, 0, nearShore);
        LightQuay(picture, Darkness(time));
        water.Draw(0, frame * waterHeight, picture.Cut(0, horizon, stageWidth, waterHeight));
        // The whole picture shows frame 0, so it agrees with the first frame of the strip that
        // lies over it.
        if (frame == 0) WriteImage(HarbourPicture("Harbour", time), picture);
    }
    WriteImage(HarbourPicture("Water", time), water);
    WriteImage(HarbourPicture("Sails", time), {PaintSails(), time});
    WriteImage(HarbourPicture("Boat", time),
               {boat, time == Daytime::Night ? Daytime::Evening : time});  // in its own lamp's light
}

// To both sides of the lamp, and brightest near it.
Bitmap PaintBeams() {
    constexpr int reach = 220, half = 22;
    Bitmap beams(2 * reach, 2 * half, opaqueBlack);
    for (int y = 0; y < 2 * half; ++y) {
        for (int x = 0; x < 2 * reach; ++x) {
            const double out = std::abs(x + 0.5 - reach) / reach;
            // The beam widens from 3 pixels to each side at the lamp to 22 at its ends. Halfway
            // out it has 12.5, of which the inner 5.5 or so reach the full 0.75 * 0.5 = 0.375
            // because of the factor 1.8 and the clamp.
            const double inside = 1 - std::abs(y + 0.5 - half) / (3 + out * (half - 3));
            beams.Lighten(x, y, 0xFFE8B0, std::clamp(1.8 * inside, 0.0, 1.0) * 0.75 * (1 - out));
        }
    }
    return beams;
}

Bitmap PaintPanorama() {
    Bitmap view = PaintOpenSea();
    // The inverse of the night tone: red is multiplied by 255 / 115 = 2.22, green by 1.89 and blue
    // by 1.24. A tone of -255 would divide by zero.
    const auto undo = [](int tone) { return 255.0 / (255 + tone); };
    for (int y = 0; y < stageHeight; ++y) {
        for (int x = 0; x < stageWidth; ++x) {
            view.Put(x, y, Scaled(view.At(x, y), undo(nightRed), undo(nightGreen), undo(nightBlue)));
        }
    }
    return view;
}

}  // namespace

std::string HarbourPicture(const std::string& part, Daytime time) {
    constexpr const char* times[] = {"Evening", "Night", "Morning", "Day"};
    return "Pictures/" + part + times[static_cast<int>(time)] + ".png";
}

void WriteHarbour() {
    const Land land = PaintLand();
    for (const Daytime time : {Daytime::Evening, Daytime::Night, Daytime::Morning}) WriteHarbourAt(time, land);
    WriteImage("Pictures/Beams.png", PaintBeams());
    WriteImage("Pictures/OpenSea.png", PaintPanorama());
    WriteImage("Pictures/Moon.png", {PaintMoon(), Daytime::Morning});
}
