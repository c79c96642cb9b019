import './contacts.css';
import { quietEmoji } from '../ui';
import { kakaoMapUrl, MapLink, naverMapUrl } from './maps';

interface ContactsProps {
  phone?: string | null;
  place?: string | null;
}

/** On a phone: the call and the way to the site. */
export const Contacts = ({ phone, place }: ContactsProps) =>
  phone || place ? (
    <p class="contacts">
      {phone && <a href={`tel:${phone}`}>{quietEmoji(`📞 ${phone}`)}</a>}
      {place && <MapLink url={naverMapUrl(place)}>🗺️ 네이버지도</MapLink>}
      {place && <MapLink url={kakaoMapUrl(place)}>🚕 카카오맵</MapLink>}
    </p>
  ) : null;
