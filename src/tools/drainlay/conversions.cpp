// The attributes that SWMM's links and junctions get in the model's network. A "?" in the type asks
// the user to look at what has no counterpart there.
#include <cmath>
#include <numbers>

#include "common/files/run.h"
#include "common/messages/messages.h"
#include "common/text/text.h"
#include "tools/drainlay/outputs.h"
#include "tools/drainlay/shapes.h"

namespace vortan::drainlay {
namespace {

// Ends the run when the section is missing, so callers can use the reference without a check. It
// points into the model and lasts no longer than its entry there.
const SWMM_XSECTION_TYPE& xsectionOf(const SwmmModel& model, const SwmmLink& link,
                                     std::string_view kind) {
  if (const SWMM_XSECTION_TYPE* const found = model.xsections.find(link.name)) return *found;
  failRun(joined("ERROR - Unable to find XSection data for ", kind, ": ", link.name));
}

// The model takes that of a junction from its node, but others have none.
float invertAtEnd(const SwmmModel& model, std::string_view node, std::optional<float> offset) {
  // An offset above a junction is not passed on here either; SwmmModel lists such conduits in
  // withOffsets. At other ends noInvert remains for a node that the model doesn't know.
  return model.junctions.find(node) ? noInvert : model.levelAt(node, offset).value_or(noInvert);
}

// The level is taken at the link's first node. A missing offset yields that node's invert, so only
// an unknown node ends the run.
float crestLevel(const SwmmModel& model, const SwmmLink& link, std::optional<float> offset,
                 std::string_view kind) {
  if (const std::optional<float> level = model.levelAt(link.node1, offset)) return *level;
  failRun(joined("ERROR - Unable to find Junction data for ", kind, ": ", link.name));
}

// ---- Weirs by their types: the width that the model gets from the crest's length and height

double crestLength(double length, double) { return length; }
// The full opening angle, from half the top width over the height: a length of 2 and a height of 1
// give 2 * 45 = 90 degrees. atan2 also copes with a height of 0.
double notchAngle(double length, double height) {
  return 2 * std::atan2(length * 0.5, height) * 180 / std::numbers::pi;  // in degrees
}
// Shortens lengths above 1, so that 10 becomes about 6.76, and lengthens those below 1.
double lengthOfSideWeir(double length, double) { return std::pow(length, 0.83); }

struct WeirType {
  std::string_view keyword;
  std::string_view type;  // of the channel
  double (*width)(double length, double height);
  // Says whether convertWeirs hands on the weir's cd; without it Height_Cont keeps its default.
  bool hasCoefficient = false;
  // A text here also adds "?" to the channel's type and sets hasUnsupportedWeirs.
  std::string_view warning{};  // of one that the model only comes near
};
constexpr WeirType weirTypes[] = {
    {"TRANSVERSE", "WR", crestLength, true},
    {"V-NOTCH", "WV", notchAngle},
    {"TRAPEZOIDAL", "WT", crestLength},
    {"ROADWAY", "WR", crestLength, false, "WARNING - ROADWAY weirs not supported yet in VORTAN: "},
    {"SIDEFLOW", "WR", lengthOfSideWeir, true,
     "WARNING - SIDEFLOW weir not supported yet in VORTAN. Altering weir length to get best "
     "approximate: "},
};

}  // namespace

NetworkAttributes convertConduits(Conversion& conversion, const SWMM_CONDUIT_TYPE& conduit) {
  const SwmmModel& model = conversion.model;
  const SWMM_XSECTION_TYPE& section = xsectionOf(model, conduit, "link");
  const Shape& shape = *section.shape;
  // The conversion goes on after the warning, and the channel keeps "?" in its type.
  if (shape.type == "?")
    conversion.warnAndPause("WARNING - XSection type not yet supported by convertor. XSec type: ",
                            section.shapeName);

  NetworkAttributes channel = {.ID = conduit.id, .Type = std::string(shape.type)};
  const SWMM_LOSS_TYPE* const losses = model.losses.find(conduit.name);
  if (losses && losses->flapGate) channel.Type += "U";
  // The shape tells which geom member holds each size; a null pointer to member means that it has
  // no such size and gives 0.
  const auto size = [&](Shape::Size geom) {
    return geom ? static_cast<float>(section.*geom) : 0.0F;
  };
  channel.Width_or_Dia = size(shape.width);
  channel.Height_or_WF = size(shape.height);
  const bool isChannel = shape.form != SectionForm::none;
  const bool isOpen = shape.form == SectionForm::transect || shape.form == SectionForm::open;
  channel.Len_or_ANA = isChannel ? conduit.length : 0;
  // The tables of open channels have their own.
  channel.n_or_n_F = !isChannel ? usualRoughness : isOpen ? 0 : conduit.roughness;
  // Barrels count for transects and closed forms; other open sections and shapes without a form
  // get 1.
  channel.Number_of = isChannel && shape.form != SectionForm::open ? section.barrels : 1;
  channel.US_Invert = invertAtEnd(model, conduit.node1, conduit.inOffset);
  channel.DS_Invert = invertAtEnd(model, conduit.node2, conduit.outOffset);
  channel.Comment = conduit.name;
  return channel;
}

NetworkAttributes convertWeirs(Conversion& conversion, const SWMM_WEIR_TYPE& weir) {
  const SWMM_XSECTION_TYPE& section = xsectionOf(conversion.model, weir, "weir");
  // Looked up before the type is checked, so an unknown first node ends the run even for a weir
  // type that isn't supported.
  const float level = crestLevel(conversion.model, weir, weir.crestHt, "weir");
  NetworkAttributes channel = {.ID = weir.id, .Type = "W?", .UCS = "F", .Number_of = 1};
  channel.Comment = weir.name;
  const auto* const type = std::ranges::find_if(
      weirTypes, [&](const WeirType& each) { return strEqualNoCase(each.keyword, weir.type); });
  const bool isKnown = type != std::end(weirTypes);
  conversion.hasUnsupportedWeirs |= !isKnown || !type->warning.empty();
  // An unknown type leaves with "W?", its ID and its name, but without a level or width.
  if (!isKnown) {
    conversion.warnAndPause("WARNING - Weir type not yet supported by convertor. Weir type: ",
                            weir.type);
    return channel;
  }
  // For example, WR for a TRANSVERSE weir without a gate and WRU? for a gated SIDEFLOW one.
  channel.Type = joined(type->type, weir.gated ? "U" : "", type->warning.empty() ? "" : "?");
  channel.US_Invert = channel.DS_Invert = level;
  // The length of the crest is in geom2 and the height in geom1, hence the swapped order.
  channel.Width_or_Dia = static_cast<float>(type->width(section.geom2, section.geom1));
  if (type->hasCoefficient) channel.Height_Cont = weir.cd;
  if (!type->warning.empty()) msgWrite(0, joined(type->warning, weir.name));
  return channel;
}

NetworkAttributes convertOrifices(Conversion& conversion, const SWMM_ORIFICE_TYPE& orifice) {
  const SWMM_XSECTION_TYPE& section = xsectionOf(conversion.model, orifice, "orifice");
  const float level = crestLevel(conversion.model, orifice, orifice.offset, "orifice");
  NetworkAttributes channel = {.ID = orifice.id, .Type = "?", .UCS = "F", .Number_of = 1};
  // Both begin at 1; a side orifice replaces one of them with its cd below.
  channel.Height_Cont = channel.Width_Cont = 1;
  channel.Comment = orifice.name;
  if (orifice.isBottom()) {  // its gate acts in the matrix
    channel.Type = "M?";
    channel.US_Invert = level;
    channel.Inlet_Type = orifice.inletType();
  } else if (strEqualNoCase(orifice.type, "SIDE")) {
    const bool isCircular = section.shape->isRound();
    channel.Type = joined(isCircular ? "C" : "R", orifice.gated ? "U?" : "?");
    channel.US_Invert = level;
    channel.Len_or_ANA = channel.n_or_n_F = 0.01F;
    (isCircular ? channel.Width_Cont : channel.Height_Cont) = orifice.cd;
  } else {
    conversion.warnAndPause("WARNING - Orifice type not yet supported by convertor. Orifice type: ",
                            orifice.type);
  }
  return channel;
}

NetworkAttributes convertJunction(const SWMM_JUNCTION_TYPE& junction) {
  NetworkAttributes node = {.ID = junction.id, .Type = "Node", .Number_of = 1};
  // Conduits leave their ends at junctions at noInvert, so this is where the level of a junction
  // enters the network.
  node.DS_Invert = junction.invertElev;
  node.Comment = junction.name;
  return node;
}

}  // namespace vortan::drainlay
